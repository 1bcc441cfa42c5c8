import { WaitingRoomHost } from '@/entry/waiting-room/host/WaitingRoomHost'
import { createLive, createLiveRecord, type Live, type LiveRecord, type WritableLive } from '@/lib/live/Live'
import type { RealtimeSession } from '@/realtime/engine/session/RealtimeSession'
import type { RealtimeSessionOptions } from '@/realtime/engine/session/RealtimeSessionOptions'
import type { MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'
import type { LiveStageProps } from '@/stage/LiveStage'
import { deriveLive } from './deriveLive'
import type { MediaAccess } from './MediaAccess'
import type { StudioEntry, StudioGate } from './StudioEntry'
import { StudioPanels } from './StudioPanels'
import { readStudioRole, type StudioRole } from './StudioRole'

/** Whether the page is on its way out. */
type StudioLeaving =
  | { at: 'staying' }
  | {
      at: 'leaving'
      endedByHost: boolean
      destination: string
      /** Somebody is still writing in an editor, and finishes that first. */
      isWriting: boolean
    }

/** Facts about the session that several features need. */
export interface StudioSession {
  /** The page has been let into this room: refusals no longer lead away from it. */
  hasBeenInside: boolean
  /** The session is over for this page. */
  isEnded: boolean
  /** The channel of the breakout room that the person is in or visits; null in the main room. */
  breakoutChannel: string | null
  /** What is being done to the webinar right now. */
  webinarChange: 'starting' | 'admitting' | 'ending' | null
  isRecordingStarting: boolean
}

/**
 * The store of the Studio page: what several features share. It lives as long as the page shows one
 * room to one person. State of a single feature belongs in a `studioPart`.
 */
export interface Studio {
  readonly entry: Live<StudioEntry>
  readonly gate: StudioGate
  /** The same value as `useMeetingState` shows. */
  readonly room: Live<MeetingStateValue>
  /** The same value as `useRealtimeSession` shows. */
  readonly media: Live<RealtimeSession>
  readonly role: Live<StudioRole>
  readonly mediaAccess: WritableLive<MediaAccess>
  readonly session: LiveRecord<StudioSession>
  readonly leaving: WritableLive<StudioLeaving>
  readonly panels: StudioPanels
  /** The hosts' side of the waiting room; it is connected while this person manages the room. */
  readonly waitingRoom: WaitingRoomHost
  /** Options that features add to those of the page, for the media engine and for the stage. */
  readonly engineInputs: LiveRecord<Partial<RealtimeSessionOptions>>
  readonly stageInputs: LiveRecord<Partial<LiveStageProps>>
}

/** Makes the store. Nothing connects yet: the page's services do that. */
export function createStudio({
  entry,
  gate,
  room,
  media,
}: Pick<Studio, 'entry' | 'gate' | 'room' | 'media'>): Studio {
  const {
    participantId,
    room: { key },
  } = entry.get()
  return {
    entry,
    gate,
    room,
    media,
    engineInputs: createLiveRecord({}),
    stageInputs: createLiveRecord({}),
    role: deriveLive([entry, room], () => readStudioRole(entry.get(), room.get())),
    mediaAccess: createLive<MediaAccess>({ at: 'asking' }),
    session: createLiveRecord<StudioSession>({
      hasBeenInside: false,
      isEnded: false,
      breakoutChannel: null,
      webinarChange: null,
      isRecordingStarting: false,
    }),
    leaving: createLive<StudioLeaving>({ at: 'staying' }),
    panels: new StudioPanels(),
    waitingRoom: new WaitingRoomHost({ meetingId: key, hostId: participantId }),
  }
}

/** Whether a leave has begun: nothing new should start then. */
export const isLeaving = (studio: Studio): boolean => studio.leaving.get().at === 'leaving'
