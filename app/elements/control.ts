/** Finds what the Tab key leads to. */
export const control =
  ":is(button, input, textarea, select, a[href], [tabindex='0'], [contenteditable=true]):not(:disabled)"
