import { cleanDisplayName } from '@/realtime/room/records/participants/displayNames'

/**
 * Cleans a name that somebody has typed. Mails show it to any address that was typed with it, and
 * mail programs turn everything that looks like an address into a link. "St.John" stays a name, but
 * "win.example" is changed.
 */
export const cleanPersonName = (typed: unknown, max = 100): string =>
  cleanDisplayName(
    cleanDisplayName(typed, Infinity)
      .replaceAll(/(?<!\w)\w*:\/\/|[<>]/g, ' ')
      .replaceAll(/(?<=[\p{L}\p{N}])[.。](?=[\p{L}\p{N}-]{2})/gu, '. '),
    max,
  )
