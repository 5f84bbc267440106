import {Decoration} from "@codemirror/view"

/** Gathers what the layout says of one line: of two declarations of a property the later one wins. */
export class LineStyle {
  private classes: string[] = []
  private attributes: Record<string, string> = {}
  private declarations = ""

  addClass(...names: string[]) {
    this.classes.push(...names)
  }

  set(attribute: string, value: string | number | boolean) {
    this.attributes[attribute] = String(value)
  }

  declare(declarations: Record<string, string | number>) {
    for (const [property, value] of Object.entries(declarations)) this.declarations += `${property}:${value};`
  }

  /** The decoration for the line's start; nothing when nothing was said. */
  toDecoration(): Decoration | undefined {
    const {classes, attributes, declarations} = this
    if (!classes.length && !declarations && !Object.keys(attributes).length) return
    return Decoration.line({
      class: classes.length ? [...new Set(classes)].join(" ") : undefined,
      attributes: declarations ? {...attributes, style: declarations} : attributes,
    })
  }
}
