import DOMPurify from "dompurify"

/** Makes HTML safe to show: nothing in it runs, and it loads nothing but pictures. */
export const sanitizeHtml = (html: string): string => DOMPurify.sanitize(html)

/** Whether sanitising would keep an attribute's value. */
export const isSafeAttribute = (element: string, attribute: string, value: string): boolean =>
  DOMPurify.isValidAttribute(element, attribute, value)
