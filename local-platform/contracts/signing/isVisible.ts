import { readPng } from '../readPng'

/** A character that is seen. Unicode lists the invisible ones, except Braille's empty pattern. */
const SEEN = /[^\s\p{C}\p{Default_Ignorable_Code_Point}\u2800]/u
/** The least difference from its ground, of 255, at which people see something. */
const LEAST_CONTRAST = 32

/**
 * Whether a text shows anything. Somebody whose signature is invisible could say that they have not
 * signed.
 */
export const isVisibleText = (text: string): boolean => SEEN.test(text)

/** The same for a drawing, on white paper. */
export function isVisiblePng(bytes: Buffer): boolean {
  const { data } = readPng(bytes)
  let [darkest, lightest] = [255, 0]
  for (let at = 0; at < data.length; at += 4) {
    const cover = data[at + 3]! / 255
    for (let part = at; part < at + 3; part++) {
      const shade = 255 - (255 - data[part]!) * cover
      if (shade < darkest) darkest = shade
      if (shade > lightest) lightest = shade
    }
  }
  return lightest - darkest >= LEAST_CONTRAST
}
