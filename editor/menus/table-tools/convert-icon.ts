/** One column of cells beside two arrows that point at each other's start. */
export const convertIcon = `<svg viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="2" stroke-linecap="round" stroke-linejoin="round"><rect x="3" y="4" width="7" height="16" rx="1.5"/><path d="M3 9.5h7M3 14.5h7M14 9h7m-2.5-2.5L21 9l-2.5 2.5M21 15h-7m2.5-2.5L14 15l2.5 2.5"/></svg>`
