/*
 * Drives one browser page that the tests share: each hands text to the page's show() and then
 * examines the elements under #document. The table of texts yields one test per entry, which looks
 * for scripts that ran, requests that went out and a page that was left. The tests after it check
 * addresses, nesting depth and positioning. They rely on the page being ready first, and on show()
 * replacing what the text before it left behind.
 */
import type {Page} from "playwright-core"
import {beforeAll, expect, it} from "vitest"
import {openPage} from "../../testing/browser"

// Whatever runs calls attack(); whatever is loaded comes from this host.
const host = "http://attack.invalid"

const texts: Record<string, string> = {
  "event attributes": `<img src=x onerror=attack()><img src=x oNeRrOr = "attack()"><b onmouseover=attack() onfocus=attack() tabindex=0 autofocus>a</b>
<details open ontoggle=attack()>a</details><marquee onstart=attack()>b</marquee><img/src=x/onerror=attack()>`,
  "event attributes of media": `<video onloadstart=attack() src=x></video><audio src onerror=attack()></audio><video><source onerror=attack()></video>`,
  "script addresses of links": `[a](javascript:attack()) [b](JaVaScRiPt:attack()) [c](javascript&colon;attack()) [d](&#106;avascript:attack()) [e](<java
script:attack()>) [f](\u0001javascript:attack()) [g](vbscript:attack()) [h](data:text/html,<script>attack()</script>) <javascript:attack()>`,
  "script addresses in HTML": `<a href="javascript:attack()">a</a> <a href=" &#x0A;java&Tab;script:attack()">b</a> <a href="data:text/html;base64,PHNjcmlwdD4=">c</a> <a xlink:href=javascript:attack()>d</a>
<img src="javascript:attack()"><table background="javascript:attack()"><tr><td>a</table><input type=image src=javascript:attack()>`,
  "script elements": `<script>attack()</script><SCRIPT SRC=${host}/a.js></SCRIPT><scr<script>ipt>attack()</scr</script>ipt>

<script>
attack()
</script>`,
  "foreign documents": `<iframe src="${host}/a.html"></iframe><iframe srcdoc="<script>parent.attack()</script>"></iframe><object data="${host}/b.html"></object><embed src="${host}/c.html"><frameset><frame src=javascript:attack()></frameset><portal src=${host}>`,
  "page settings": `<meta http-equiv=refresh content="0;url=${host}/a"><base href="${host}/"><link rel=stylesheet href=${host}/a.css><link rel=prefetch href=${host}/b><img src=relative.png>`,
  "media that load by themselves": `<video autoplay src="${host}/a.mp4"></video><audio autoplay preload=auto src="${host}/b.mp3"></audio>
<video autoplay><source src="${host}/c.mp4"><track default src="${host}/d.vtt"></video>`,
  SVG: `<svg onload=attack()><script>attack()</script><a xlink:href="javascript:attack()"><text>a</text></a><animate onbegin=attack() attributeName=x /><set attributeName=href to=javascript:attack() /><use href="${host}/a.svg#b" /><foreignObject><img src=x onerror=attack()></foreignObject></svg>
<svg><style>*{background:url(${host}/b.css)}@import "${host}/c.css"</style><image href="${host}/d.png" /><feImage href="${host}/e.svg" /></svg>`,
  MathML: `<math><mtext><table><mglyph><style><img src=x onerror=attack()></style></mglyph></table></mtext></math>
<math href="javascript:attack()">a</math><math><annotation-xml encoding="text/html"><img src=x onerror=attack()></annotation-xml></math>
<math><annotation><svg><style><img src=x onerror=attack()></style></svg></annotation></math><math><semantics><annotation encoding="text/html"><style><!--</style><img src=x onerror=attack()>--></annotation></semantics></math>`,
  "malformed nesting": `<noscript><p title="</noscript><img src=x onerror=attack()>"></noscript><form><math><mtext></form><form><mglyph><style></math><img src onerror=attack()></style></form>
<svg></p><style><a id="</style><img src=1 onerror=attack()>"></svg><textarea></textarea><img src=x onerror=attack()></textarea><title><img src=x onerror=attack()></title>
<!--><img src=x onerror=attack()>--> <![CDATA[<img src=x onerror=attack()>]]> <?x <img src=x onerror=attack()> ?>`,
  "style tricks": `<p style="behavior:url(${host}/a);-moz-binding:url(${host}/b);width:expression(attack())">a</p><style>@import url(${host}/c.css);</style>
<p style="filter:url(${host}/d.svg#x);mask:url(${host}/e.svg#x);clip-path:url(${host}/f.svg#x)">b</p><p style="--x:url(${host}/k.svg#x);filter:var(--x);clip-path:\\75rl(${host}/l.svg#x)">c</p><p style="--x:\\75rl(${host}/m.svg#x);filter:var(--x)">d</p><div style="font-family:x;src:url(${host}/g.woff)">c</div>
<svg width=9 height=9><rect width=9 height=9 filter="url(${host}/h.svg#x)" fill="url(${host}/i.svg#x)" mask="url(${host}/j.svg#x)" /></svg>`,
  "attributes out of Markdown": `[a](x "\\" onmouseover=attack() \\"") ![b](x "a' onerror='attack()") [[x" onclick="attack()|"><img src=x onerror=attack()>]] [^x"><img src=x onerror=attack()>]

\`\`\`x"><img/src=x/onerror=attack()>
\`\`\`

# a"><img src=x onerror=attack()>

[toc]`,
  math: `$\\href{javascript:attack()}{a}$ $\\includegraphics{${host}/a.svg}$ $\\htmlData{a=b}{c}$ $\\text{<img src=x onerror=attack()>}$ $<img src=x onerror=attack()>$`,
  "front matter": `---
a: <img src=x onerror=attack()>
"<script>attack()</script>": [<b onclick=attack()>]
---`,
  "a form": `<form action="${host}/a" id=f><input name=attributes><button>a</button></form><button form=f formaction="javascript:attack()">b</button><input type=submit formaction=${host}/b>`,
}

let page: Page
const requests: string[] = []

beforeAll(async () => {
  page = await openPage("dev/markdown/index.html")
  // The tests call show() on the page's window, so none may start before the page reports that it
  // is ready.
  await page.waitForSelector("[data-ready]")
  // Listening begins only now, which keeps the files that the page itself needed to start out of
  // the list.
  page.on("request", request => {
    // Pictures are the one thing that a note may load, so they don't count. The type stands before
    // the address to tell in a failure what kind of load it was.
    if (request.resourceType() !== "image") requests.push(`${request.resourceType()} ${request.url()}`)
  })
})

it.each(Object.entries(texts))("nothing runs or loads from %s", async (_name, text) => {
  // Empties the array that the listener goes on filling; otherwise a request of the previous text
  // would fail this test.
  requests.length = 0
  // The function runs inside the browser, where this module's variables don't exist: the text goes
  // in as an argument, and only plain data comes back.
  const found = await page.evaluate(async markdown => {
    const attacks: string[] = []
    const scope = window as unknown as {attack(): void; show(text: string): void}
    // Set before show(), since a handler may run while the text is being inserted. Each test sets
    // it anew, so that runs land in its own array.
    scope.attack = () => attacks.push("ran")
    scope.show(markdown)
    const article = document.querySelector("#document")!
    // querySelectorAll returns a fixed list, so the loop reaches each element found even if a
    // handler changes the document on the way.
    for (const element of article.querySelectorAll<HTMLElement>("*")) {
      // getAttribute returns the address with its character references already decoded, so an
      // encoded colon is seen as a colon. Such a link counts as a find without being followed.
      if (/^(?:java|vb)script:|^data:text/i.test(String(element.getAttribute("href") ?? "")))
        attacks.push(element.outerHTML)
      // These handlers would wait for a user, so the events are sent by hand. They don't bubble,
      // which is why each element gets its own.
      for (const type of ["mouseover", "focus", "toggle"]) element.dispatchEvent(new Event(type))
      // A click would submit a form or run a button's own address, and the checks at the end would
      // notice either.
      if (element.matches("button,input")) element.click()
    }
    // decode() rejects for a picture that can't be loaded, as most here can't. Catching that lets
    // the wait cover all pictures instead of ending at the first failure.
    const images = Array.from(article.querySelectorAll("img"), image => image.decode().catch(() => {}))
    await Promise.all(images)
    // One frame and one more task give handlers that are still queued, such as those for load
    // errors, time to run before the result is returned.
    await new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)))
    return attacks
  }, text)
  expect(found).toEqual([])
  expect(requests).toEqual([])
  // A refresh, a submitted form or a followed address would have put another document with another
  // title in the page's place.
  expect(await page.title()).toBe("Rendered Markdown")
})

it("asks no other machine for a file", async () => {
  const html = await page.evaluate(() => {
    const scope = window as unknown as {show(text: string): void}
    scope.show(`<img src="\\\\host\\a.png"><img src="//host/b.png" srcset="//host/c.png 2x"><video poster="/\\host/d.png"></video>
<p style="background-image: url('//host/e.png')"><a href="//host/f">f</a></p>
<table background="/&#9;/host/g.png"><tr><td background="////host/h.png" style="background:url('\\9 \\\\\\\\host/i.png')"></table>
<b style="--x:\\75rl(//host/j.png);--y:image-set('//host/k.png' 1x);background:var(--x),var(--y)">b</b>
<svg style="background:url(//host/l.png)"><image href="\\\\\\\\host\\m.png" /><image href="file://host/n.png" /></svg><img src="file://host/o.png">`)
    // Lists, per element, the attributes that still name the host. Several on one element would be
    // joined by a comma, so a srcset left beside a src would show up too.
    return Array.from(document.querySelectorAll("#document *"), element =>
      Array.from(element.attributes, ({name, value}) => `${name}=${value}`)
        .filter(text => text.includes("host"))
        .join(),
    ).filter(Boolean)
  })
  // Four of the addresses remain. The picture with a plain "//host" address gets an explicit
  // https, and the link keeps its own because it loads nothing until someone follows it. The first
  // and last pictures keep theirs only in a data attribute, which the browser doesn't load.
  // Styles, posters, backgrounds and SVG images have lost theirs.
  expect(html).toEqual([
    "data-qz-source=\\\\host\\a.png",
    "src=https://host/b.png",
    "href=//host/f",
    "data-qz-source=file://host/o.png",
  ])
})

it("shows as source what lies too deep for the browser", async () => {
  const show = (html: string) =>
    page.evaluate(text => {
      const scope = window as unknown as {show(text: string): void}
      scope.show(text)
      return document.querySelector("#document")!.textContent.trim()
    }, html)
  // Too deep a nesting comes back as text, character for character as it was written.
  expect(await show("<div>".repeat(600))).toBe("<div>".repeat(600))
  // The stray end tags close no div, so the depth goes on growing and they must not be counted
  // against it.
  expect(await show(`<b>${"<div></i>".repeat(600)}`)).toContain("<div></i><div>")
  // Just as many elements, but side by side: each div is closed, hr has no content, and a new li
  // ends the one before it. This must render, so only the letters are left as text.
  const manyBesideEachOther = `${"<div>a</div><hr>".repeat(600)}<ul>${"<li>b".repeat(600)}</ul>`
  expect(await show(manyBesideEachOther)).toBe("a".repeat(600) + "b".repeat(600))
  // Inside SVG a trailing slash does close an element, so these paths are siblings as well.
  expect(await show(`<svg>${"<path/>".repeat(600)}</svg>drawn`)).toBe("drawn")
})

it("keeps what a note shows inside its page", async () => {
  const positions = await page.evaluate(() => {
    const scope = window as unknown as {show(text: string): void}
    // The second position is hidden behind a variable, so its inline value reads "var(--x)" rather
    // than "fixed". The third is an allowed one and has to survive.
    scope.show(`<div class=a style="position:fixed;inset:0;color:red">a</div>
<p class=a style="--x:fixed;position:var(--x)!important">b</p><div class=a style="position:relative">c</div>
<button class=a popovertarget=x>d</button><div class=a popover id=x>e</div><p class="a wb-dialog">f</p>`)
    // Stands in for the application's own style: the last paragraph would become fixed if it still
    // had that class.
    const style = document.head.appendChild(document.createElement("style"))
    style.textContent = ".wb-dialog {position: fixed}"
    return Array.from(document.querySelectorAll<HTMLElement>("#document .a"), element => [
      getComputedStyle(element).position,
      element.popover ?? null,
    ])
  })
  // In the order of the elements. A null in second place means that no popover attribute is left,
  // on the element "e" in particular.
  expect(positions).toEqual([
    ["static", null],
    ["static", null],
    ["relative", null],
    ["static", null],
    ["static", null],
    ["static", null],
  ])
})
