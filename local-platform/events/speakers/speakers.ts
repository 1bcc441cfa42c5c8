import { hasProvedAddress } from '../../accounts/users/provedAddress'
import { USERS } from '../../accounts/users/users'
import { recordKind, type Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { type EventRecord, firstText } from '../eventRecords'

/** Somebody whose personal link leads onto a webinar's stage. They are no registrant and take none of its seats. */
export interface Speaker {
  webinarId: string
  name: string
  /** Lower-cased. */
  email: string
  /** The account that has made the link by hand. */
  invitedBy?: string
  /** By a guest who only helped to run one session: the link goes with it, and the next of a series is none of theirs. */
  untilEndIn?: string
}

const SPEAKERS = recordKind<Speaker>('webinar-speaker', ['webinarId', 'untilEndIn'])
const PURPOSE = 'speaker'

export const speakersIn = ({ records }: Pick<Platform, 'records'>) => records.of(SPEAKERS)

type Maker = Pick<Speaker, 'invitedBy' | 'untilEndIn'>

/**
 * The speakers whose links somebody gets. Of guests who only help to run a session, these are the ones that they have made: by
 * any other they could come back themselves, after they were put out or to the next of a series.
 */
export const speakersFor = ({ id: webinarId }: EventRecord, { invitedBy, untilEndIn }: Maker) => ({
  webinarId,
  ...(untilEndIn && { invitedBy, untilEndIn }),
})

/** Whom somebody has invited already. What a guest has invited for one session is not yet invited by the host's team. */
export const findInvited = (
  { records }: Pick<Platform, 'records'>,
  session: EventRecord,
  { email, ...maker }: Pick<Speaker, 'email'> & Maker,
) => speakersIn({ records }).find({ untilEndIn: null, ...speakersFor(session, maker), email })

/** The speaker of that address, who is new unless known. Without a name they go by their account's, or their address. */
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
    room: firstText(session, 'room_id'),
    type: 'webinar',
    webinarId: session.id,
    r: platform.seals.seal(PURPOSE, [id]),
  })
  return `${platform.origin}/Studio?${query}`
}

/** Whose link it is: null for a token that is no speaker's, `speaker` null once the host has removed them. */
export function openSpeakerLink(
  platform: Platform,
  token: unknown,
): { speaker: Stored<Speaker> | null } | null {
  const content = platform.seals.open<[id: string]>(PURPOSE, token)
  return Array.isArray(content) ? { speaker: speakersIn(platform).get(content[0]) } : null
}
