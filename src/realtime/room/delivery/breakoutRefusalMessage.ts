import type { Translate } from '@/lib/language/translate'

/** Why the room did not open breakout rooms, as far as it said so. */
export function breakoutRefusalMessage(
  t: Translate,
  reply: { code?: string; limit?: number } | null | undefined,
  fallback: string,
  locale: string,
): string {
  if (reply?.code === 'BREAKOUT_ROOM_LIMIT' && Number(reply.limit) > 0) {
    const count = Number(reply.limit).toLocaleString(locale)
    return t('You can create up to {count} breakout rooms.', { count })
  }
  return reply?.code === 'BREAKOUT_UNAVAILABLE'
    ? t('Breakout rooms are not available for this room right now.')
    : fallback
}
