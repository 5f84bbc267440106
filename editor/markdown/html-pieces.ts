import type {Token} from "./tokens"

/** Marks elements that go on with what the piece before has left open. */
const goesOn = "data-qz-goes-on"

/** Where a long list or table can be parted. */
export const endsPart = ({type}: Token) => type === "list_item_close" || type === "tr_close"

/** The tags that end a piece within some blocks, and those by which the next piece goes on in them. */
export const endOf = (open: Token[]) =>
  open
    .map(({tag}) => `</${tag}>`)
    .reverse()
    .join("")
export const startWithin = (open: Token[]) => open.map(({tag}) => `<${tag} ${goesOn}>`).join("")

/** Appends the next piece of a long text's HTML. */
export function appendPiece(page: ParentNode, piece: ParentNode) {
  const first = piece.firstElementChild
  const open = page.lastElementChild
  if (open && first?.hasAttribute(goesOn)) {
    appendPiece(open, first)
    first.remove()
  }
  const rest = document.createDocumentFragment()
  while (piece.firstChild) rest.append(piece.firstChild)
  page.append(rest)
}
