/**
 * Gives types to the one nspell call that is used.
 */
declare module "nspell" {
  export default function createSpeller(affixes: string, words: string): {correct(word: string): boolean}
}
