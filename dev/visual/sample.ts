/** One of everything that the visual mode sets. */
export const sample = `# 山中笔记 Notes from the hills

Folivant 让 Markdown 像一页排好的书。It keeps every character as typed, 在 2027 年的第一天写下 **第一行字**。 A paragraph long enough to wrap shows how the lines are spaced, how 中文 and Latin letters stand side by side, and where the eye rests at a line's end.

## 行内 Inline

Plain, **strong**, *emphasis*, ***both***, ~~struck~~, ==marked==, \`code\`, H~2~O and x^2^. A [link](https://example.com/notes "title"), a bare address https://example.com, <me@example.com>, a [[Note|wiki link]], an escape \\*as typed\\*, :smile: and $e^{i\\pi}+1=0$.

这句话有 <u>下划线</u>、<span style="color:#c0392b">红字</span>、<kbd>Ctrl</kbd>+<kbd>K</kbd>、A&nbsp;B 和一个脚注[^1]。 A line that ends with two blanks  
goes on here.

### 列表 Lists

- 第一项 the first item
- A second item with enough text to wrap onto another line, so that the hanging indent of the bullet can be seen in full on narrow and on wide pages alike
  - nested once
    - nested twice
  - 再嵌一层

  A second paragraph of the second item.
- third

1. 一
2. two
10. ten

- [ ] 还没做 to do
- [x] 做完了 done

> 引用的第一段。A quote that runs over more than a single line of the page to show its rule and its colour beside the text.
>
> - a list in the quote
>
> > a quote in the quote

> [!NOTE]
> 提醒：alerts stand apart from the text around them.

> [!WARNING]
> Mind the gap.

#### 代码 Code

\`\`\`js
// 向下取整
export const half = value => Math.floor(value / 2)

console.log(half(7))
\`\`\`

Text after the code.

---

##### Five



A paragraph after an empty one.

###### Six

$$
\\int_0^1 x^2\\,dx = \\tfrac13
$$

| 名称 | Value |
|---|---:|
| a | 1 |

[^1]: 脚注的内容 the footnote's text.

最后一段 the last paragraph.`
