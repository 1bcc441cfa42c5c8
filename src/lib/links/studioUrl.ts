/** The dashboard's element library, as the Studio opens it. */
export const STUDIO_ELEMENTS_LIBRARY_PATH = '/Dashboard?tab=elements&from=studio'

type Text = string | number | null | undefined

export interface StudioUrlOptions {
  roomId?: Text
  /** The room's name in addresses, for when its id is not known. */
  roomSlug?: Text
  guest?: boolean | null
  host?: boolean | null
  roomKey?: Text
  type?: Text
  name?: Text
  eventName?: Text
  /** Says which of several meetings with one title a guest is invited to. */
  eventId?: Text
  template?: Text
  webinarId?: Text
  scheduledMeetingId?: Text
}

/** The address that opens the Studio for a room. */
export function buildStudioUrl(options: StudioUrlOptions = {}): string {
  const toText = (value: Text) => String(value ?? '').trim()
  const roomId = toText(options.roomId)
  const entries = [
    roomId ? ['roomId', roomId] : ['room', toText(options.roomSlug)],
    ['guest', options.guest ? 'true' : ''],
    ['host', options.host ? 'true' : ''],
    ...(
      [
        'roomKey',
        'type',
        'name',
        'eventName',
        'eventId',
        'template',
        'webinarId',
        'scheduledMeetingId',
      ] as const
    ).map((key) => [key, toText(options[key])]),
  ]
  const query = new URLSearchParams(entries.filter(([, value]) => value))
  return query.size > 0 ? `/Studio?${query}` : '/Studio'
}
