import { plainLetters } from '@protocol/plainLetters'

const LONGEST_NAME = 30

/** The address of a room with this name: "São João!" becomes "sao-joao". */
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
