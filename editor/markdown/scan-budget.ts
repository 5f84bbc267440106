/**
 * How many characters of a text the scanners may still read in vain. A scanner that finds no end has read the whole
 * rest, and the next one starts one character later: without a limit, 100,000 opening marks would take hours. What
 * people write stays far below it.
 */
export interface ScanBudget {
  characters: number
}

export const scanBudget = (length: number): ScanBudget => ({characters: 1000 + 32 * length})
