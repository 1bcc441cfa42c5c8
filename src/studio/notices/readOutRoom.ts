import { isServiceUid } from '@protocol/mediaUids'
import type { RoomParticipant } from '@protocol/room/records'
import { translate } from '@/lib/language/translate'
import { readOut } from '@/lib/platform/readOut'
import { announcementsOf } from '../announcements/Announcements'
import type { Studio } from '../state/Studio'
import { watch } from '../state/watch'

/** Whoever comes back within this time has not left, and a group that comes in is told at once. */
const GATHER_MS = 2_000

function readOutAnnouncements(studio: Studio, signal: AbortSignal): void {
  let known = announcementsOf(studio).get()
  watch(
    announcementsOf(studio),
    (shown) => shown,
    (shown) => {
      for (const one of shown)
        if (!known.includes(one)) readOut(`${translate('Session Announcement')}: ${one.text}`)
      known = shown
    },
    signal,
  )
}

function readOutHands({ room, role }: Studio, signal: AbortSignal): void {
  let known = room.get().raisedHands
  watch(
    room,
    ({ raisedHands }) => raisedHands,
    (raised) => {
      const isNew = ({ participantId }: { participantId: string }) =>
        participantId !== room.get().participantId &&
        !known.some((hand) => hand.participantId === participantId)
      for (const hand of role.get().canManage ? raised.filter(isNew) : [])
        readOut(translate('{name} has raised a hand', { name: hand.name || translate('Guest') }))
      known = raised
    },
    signal,
  )
}

type People = ReadonlyMap<string, RoomParticipant>

function readOutArrivals({ room, role }: Studio, signal: AbortSignal): void {
  let known: People | null = null
  let timer: ReturnType<typeof setTimeout> | undefined
  const read = (): People => {
    const { snapshot, participantId } = room.get()
    const others = Object.values(snapshot?.participants ?? {}).filter(
      (one) => one.participantId !== participantId && !isServiceUid(one.agoraUid),
    )
    // Somebody who goes on with another device neither joins nor leaves.
    return new Map(others.map((one) => [one.accountUserId ?? one.participantId ?? one.agoraUid, one]))
  }
  const missingIn = (these: People, others: People) =>
    [...others].flatMap(([id, one]) => (these.has(id) ? [] : [one]))
  const tell = () => {
    timer = undefined
    // A webinar's audience comes and goes all the time.
    if (!room.get().isRoomJoinConfirmed || role.get().isWebinarLike) return
    const people = read()
    const [first, ...more] = known ? missingIn(known, people) : []
    if (first)
      readOut(
        more.length === 0
          ? translate('{name} has joined', { name: first.displayName })
          : translate('{count} people have joined', { count: more.length + 1 }),
      )
    const [gone, ...others] = known ? missingIn(people, known) : []
    if (gone)
      readOut(
        others.length === 0
          ? translate('{name} has left', { name: gone.displayName })
          : translate('{count} people have left', { count: others.length + 1 }),
      )
    known = people
  }
  watch(
    room,
    // A page that has not joined yet, or is cut off, doesn't know who is there.
    ({ snapshot, isRoomJoinConfirmed, rosterIncludesSelf }) =>
      isRoomJoinConfirmed && rosterIncludesSelf ? snapshot?.participants : undefined,
    (participants) => {
      if (!participants) return
      known ??= read()
      timer ??= setTimeout(tell, GATHER_MS)
    },
    signal,
  )
  signal.addEventListener('abort', () => clearTimeout(timer))
}

/** Lets screen readers tell a person what others see happen: who comes and goes, raised hands, and announcements. */
export function readOutRoom(studio: Studio, signal: AbortSignal): void {
  readOutAnnouncements(studio, signal)
  readOutHands(studio, signal)
  readOutArrivals(studio, signal)
}
