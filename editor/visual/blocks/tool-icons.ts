import check from "lucide-static/icons/check.svg?raw"
import code from "lucide-static/icons/code.svg?raw"
import copy from "lucide-static/icons/copy.svg?raw"
import open from "lucide-static/icons/external-link.svg?raw"
import view from "lucide-static/icons/eye.svg?raw"
import page from "lucide-static/icons/file-text.svg?raw"
import deleteFile from "lucide-static/icons/file-x.svg?raw"
import fold from "lucide-static/icons/fold-vertical.svg?raw"
import copyImage from "lucide-static/icons/image.svg?raw"
import edit from "lucide-static/icons/pencil.svg?raw"
import remove from "lucide-static/icons/trash-2.svg?raw"

/** The icons of the tools of code and rendered blocks, drawn in the colour of the text around them. */
export const CODE_TOOL_ICONS = {
  code,
  view,
  check,
  copy,
  copyImage,
  /** A copy with a pair of brackets in it. */
  copyBlock: copy.replace("</svg>", '<path d="m13.5 12.5-2 2.5 2 2.5m3-5 2 2.5-2 2.5"/></svg>'),
  edit,
  open,
  page,
  fold,
  remove,
  deleteFile,
}
