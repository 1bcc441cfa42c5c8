const LONGEST_NAME = 30

/** Letters lose their accents and stay, as addresses hold only plain ones. */
const plainLetters = (name: string) => name.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase()

/** The name that a room gets in its address when somebody calls it so: "São João!" becomes "sao-joao". */
export const slugifyRoomName = (name: string): string =>
  plainLetters(name)
    .replace(/[^a-z\d]+/g, '-')
    .slice(0, LONGEST_NAME)
    .replace(/^-+|(?<!-)-+$/g, '')

/** The same without dashes: "teamcall". */
export const compactRoomName = (name: string): string =>
  plainLetters(name)
    .replace(/[^a-z\d]+/g, '')
    .slice(0, LONGEST_NAME)
