import type { RoomParticipant } from '@protocol/room/records'
import type { ElementStage, ElementStageActions } from '@/elements/layer/ElementStage'
import { roomStageActions } from '@/elements/layer/roomStageActions'
import { stageScopeOfPerson } from '@/realtime/room/client/breakouts/breakoutChannel'
import type { MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'
import { webinarViewersOf } from '../panels/people/webinarViewers'
import type { Studio } from '../state/Studio'
import { awaitOwnBreakout } from './awaitOwnBreakout'
import { messageHostFromShowcase } from './messageHostFromShowcase'
import { stageElementsOf } from './StageElements'

/**
 * The person whose page controls shared video and audio for the others: the host or, while the host
 * can't do it, the first co-host by id who can.
 */
export function playbackAuthorityIn(
  { currentHostId, cohostIds, snapshot }: Pick<MeetingStateValue, 'currentHostId' | 'cohostIds' | 'snapshot'>,
  canAct: (person: RoomParticipant) => boolean,
): string | null {
  const people = Object.values(snapshot?.participants ?? {})
  const isAble = (id: string | null) => people.some((one) => one.participantId === id && canAct(one))
  return [currentHostId, ...cohostIds.toSorted()].find(isAble) ?? null
}

/** Whether this page plays shared video and audio for all who see its stage. Each breakout room has one of its own. */
export const playsForStage = (room: MeetingStateValue): boolean =>
  room.participantId ===
  playbackAuthorityIn(room, (person) => stageScopeOfPerson(room.breakoutSession, person) === room.stageScope)

/** Whose names a wheel draws. A co-host without an account is a guest, and can win like the others. */
function audienceOf(studio: Studio): string[] {
  const { snapshot, currentHostId, cohostIds } = studio.room.get()
  const guests = Object.values(snapshot?.participants ?? {}).filter(
    ({ isHost, participantId, accountUserId }) =>
      !isHost &&
      participantId !== currentHostId &&
      !(accountUserId && cohostIds.some((id) => id === participantId)),
  )
  return [...guests, ...webinarViewersOf(studio).get()].flatMap(({ name }) => name || [])
}

function actionsOf(studio: Studio, view: ElementStage['view']): ElementStageActions {
  const inRoom = roomStageActions(studio.room.get())
  if (view === 'recorder') return { renewWebOverlayToken: inRoom.renewWebOverlayToken }
  const forEverybody = {
    ...inRoom,
    awaitBreakout: (roomName: string) => awaitOwnBreakout(studio.room, roomName),
    messageHost: (close: () => void) => messageHostFromShowcase(studio, close),
  }
  if (view !== 'host') return forEverybody
  const stage = stageElementsOf(studio)
  return {
    ...forEverybody,
    takeOff: (element, options) => void stage.deactivateElement(element, options),
    goLive: stage.goLive,
    messagePerson: studio.panels.startDirectMessage,
    setRuntime: stage.setRuntime,
    present: stage.present,
    reloadLibrary: () =>
      void import('./studioLibrary').then(({ libraryOf }) => libraryOf(studio).store.reload()),
    reportEnd: stage.ended.emit,
    listAudience: () => audienceOf(studio),
  }
}

/** What element renderers need to know of this page. */
export function describeStage(
  studio: Studio,
  facts: Pick<ElementStage, 'view' | 'isPlaybackAuthority' | 'isWatched' | 'presenterKey' | 'branding'>,
): ElementStage {
  const { room, participantId, user, name, email } = studio.entry.get()
  return {
    ...facts,
    room: { key: room.key, recordId: room.documentId || null },
    person: {
      participantId,
      userId: user?.id ?? null,
      name,
      email,
      ownsRoom: room.standing === 'owner',
      attends: studio.role.get().attends,
    },
    actions: actionsOf(studio, facts.view),
  }
}
