import { cleanDisplayName } from '@/realtime/room/records/participants/displayNames'

/**
 * A name that somebody has typed for themselves or for another person. It stands in mails to whatever address was typed
 * beside it, and mail programs make a link of anything that looks like one: "St.John" stays a name, "win.example" none.
 */
export const cleanPersonName = (typed: unknown, max = 100): string =>
  cleanDisplayName(
    cleanDisplayName(typed, Infinity)
      .replaceAll(/(?<!\w)\w*:\/\/|[<>]/g, ' ')
      .replaceAll(/(?<=[\p{L}\p{N}])[.。](?=[\p{L}\p{N}-]{2})/gu, '. '),
    max,
  )
