import { isLiveStreamType } from '@/public/model/page/sessionNoun'
import { hasProvedAddress } from '../../accounts/users/provedAddress'
import { USERS } from '../../accounts/users/users'
import { recordKind, type Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { type EventRecord, readFirstText } from '../eventRecords'

/** Somebody whose personal link leads onto a webinar's stage. They are no registrant and take none of its seats. */
export interface Speaker {
  webinarId: string
  name: string
  /** Lower-cased. */
  email: string
  /** The account that created the link. */
  invitedBy?: string
  /**
   * Set if a guest who was only co-host of one session created the link. The link ends with that
   * session in this room.
   */
  untilEndIn?: string
}

const SPEAKERS = recordKind<Speaker>('webinar-speaker', ['webinarId', 'untilEndIn'])
const PURPOSE = 'speaker'

export const speakersIn = ({ records }: Pick<Platform, 'records'>) => records.of(SPEAKERS)

type Maker = Pick<Speaker, 'invitedBy' | 'untilEndIn'>

/**
 * Finds the speakers whose links a person may see. Guests who are only co-host of a session see the
 * links that they created. With another link, they could come back after being removed, or to the
 * next webinar of a series.
 */
export const speakersFor = ({ id: webinarId }: EventRecord, { invitedBy, untilEndIn }: Maker) => ({
  webinarId,
  ...(untilEndIn && { invitedBy, untilEndIn }),
})

/**
 * Finds a speaker whom this person has invited before. A guest's invitation for one session doesn't
 * count as one by the host's team.
 */
export const findInvited = (
  { records }: Pick<Platform, 'records'>,
  session: EventRecord,
  { email, ...maker }: Pick<Speaker, 'email'> & Maker,
) => speakersIn({ records }).find({ untilEndIn: null, ...speakersFor(session, maker), email })

/**
 * Finds or creates the speaker with this address. Without a name, the account's name or the address
 * is used.
 */
export function inviteSpeaker(
  platform: Pick<Platform, 'records'>,
  session: EventRecord,
  invited: Pick<Speaker, 'email'> & Maker & { name?: string },
): Stored<Speaker> {
  const { email, name } = invited
  const ownName = () => {
    const user = platform.records.of(USERS).find({ email })
    return (user && hasProvedAddress(user) && user.name) || email.replace(/@.*/, '')
  }
  const { id: webinarId, ownerId } = session
  return (
    findInvited(platform, session, invited) ??
    speakersIn(platform).create({ ...invited, ownerId, webinarId, name: name ?? ownName() })
  )
}

/** The token stands where a registration's does, so pages carry it to the door in the same way. */
export function speakerLinkOf(platform: Platform, session: EventRecord, { id }: Stored<Speaker>): string {
  const query = new URLSearchParams({
    room: readFirstText(session, 'room_id'),
    type: isLiveStreamType(readFirstText(session, 'session_type')) ? 'livestream' : 'webinar',
    webinarId: session.id,
    r: platform.seals.seal(PURPOSE, [id]),
  })
  return `${platform.origin}/Studio?${query}`
}

/**
 * The speaker of a link. Null if the token isn't a speaker's. `speaker` is null if the host has
 * removed them.
 */
export function openSpeakerLink(
  platform: Platform,
  token: unknown,
): { speaker: Stored<Speaker> | null } | null {
  const content = platform.seals.open<[id: string]>(PURPOSE, token)
  return Array.isArray(content) ? { speaker: speakersIn(platform).get(content[0]) } : null
}
