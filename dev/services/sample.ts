/** A page as an export hands it over: everything that it needs is in it. */
function drawPicture() {
  const canvas = document.createElement("canvas")
  canvas.width = 480
  canvas.height = 120
  const context = canvas.getContext("2d")!
  const sky = context.createLinearGradient(0, 0, 480, 0)
  sky.addColorStop(0, "#0969da")
  sky.addColorStop(1, "#bf3989")
  context.fillStyle = sky
  context.fillRect(0, 0, 480, 120)
  context.fillStyle = "#fff"
  context.font = "32px system-ui, sans-serif"
  context.fillText("A picture · 图片", 24, 70)
  // A data URL puts the picture into the page's own text, so the page needs no second file beside
  // it.
  return canvas.toDataURL()
}

/**
 * This text names its picture by a relative path, so it holds only the reference, unlike the page
 * below, which carries the picture's data.
 */
export const sampleMarkdown =
  "# 计划 Plan\n\n中文和 English 混排。\n\n![图](assets/图.txt)\n\n| 项目 | 数量 |\n| --- | --- |\n| 笔记 | 2000 |\n"

/**
 * A function and not a constant, because drawing needs a document: loading the module touches no
 * canvas, and each call draws the picture anew. The code line is 37 characters repeated 8 times,
 * 296 without a break.
 */
export const sampleHtml = () => `<!doctype html>
<html lang="zh-CN"><meta charset="utf-8"><title>计划 Plan</title>
<style>
  body { max-width: 720px; margin: 32px auto; font: 16px/1.7 system-ui, sans-serif }
  table { border-collapse: collapse } td, th { border: 1px solid #d0d7de; padding: 6px 16px }
  th { background: #ddf4ff }
</style>
<h1>计划 Plan</h1>
<p>中文和 English 混排，可以选中并复制。</p>
<img alt="图片" src="${drawPicture()}">
<table><tr><th>项目</th><th>数量</th></tr><tr><td>笔记</td><td>2000</td></tr></table>
<pre>${"a long line of code that has to wrap ".repeat(8)}</pre>
</html>`
