import type { HostControls } from '@protocol/room/records'
import { createSignal, type Signal } from '@/lib/live/Live'
import type { EventRecord } from '../events/eventRecords'
import type { Platform } from '../platform'
import type { LiveRoom } from './rooms/liveRoom'
import { LiveRooms } from './rooms/liveRooms'
import type { Participant } from './rooms/participant'
import type { KeptMessage, RoomState } from './rooms/roomState'
import type { RoomCaller } from './socket/roomCaller'

/** What all parts of the live room stand on. */
export interface LivePlatform {
  platform: Platform
  rooms: LiveRooms
  /** Somebody's message has been taken into a room's chat. */
  messageAccepted: Signal<[RoomCaller, KeptMessage]>
  /** A room's chat is full, and this message leaves it for a newer one. */
  messageDropped: Signal<[LiveRoom, KeptMessage]>
  /** Somebody has edited or deleted this message, which is given as it is now. */
  messageRewritten: Signal<[LiveRoom, KeptMessage]>
  /**
   * Somebody has come, gone or lost their connection, in a room or its waiting room, or was decided
   * about there.
   */
  peopleChanged: Signal<[LiveRoom]>
  /** A guest has gone: not only to another page, nor because their connection was lost. */
  guestLeft: Signal<[LiveRoom, Participant]>
  /** A doctor sees the next patient, who has just come in: what was there before them ends with the last visit. */
  nextPatientCame: Signal<[LiveRoom, Participant]>
  /** A visit isn't to be recorded by itself any more. It may be that of the next patient, who has just come in. */
  visitIsUnrecorded: Signal<[LiveRoom, Participant?]>
  /** Hosts see their next guest, who must not get what earlier guests have left. */
  nextTalkBegins: Signal<[LiveRoom]>
  /** A webinar is over for its audience. Its hosts may stay, and are among themselves. */
  webinarEnded: Signal<[LiveRoom, RoomState]>
  /** An event for registered people has begun where anybody could watch before. */
  showIsClosed: Signal<[LiveRoom, EventRecord]>
  /** The room service is down: nobody gets in, and the waiting room takes no decisions. */
  isPaused: boolean
  /**
   * Whether a registration token is on the list of the room's event. The events' family sets this.
   */
  isRegistered: (room: LiveRoom, registrationToken: unknown) => boolean
  /** The registration that a visitor comes with, null for none. Throws the door's refusal when the event wants another. */
  registrationOf: (room: LiveRoom, visitor: DoorVisitor) => string | null
  /** Begins the next event for a guest who comes for it, if its host has stayed in the room. */
  beginAskedEvent: (
    room: LiveRoom,
    visitor: Pick<DoorVisitor, 'registrationToken' | 'webinarId' | 'accountUserId'>,
    mayBeEarly?: boolean,
  ) => void
  /** Whether what `registrationOf` answered is an invited speaker's seat, which leads on stage. */
  isSpeaker: (room: LiveRoom, registrationId: string) => boolean
  /** The address that a registration or a speaker's link was sent to. */
  addressOf: (registrationId: string) => string | null
  /**
   * The controls that the host of a scheduled event has chosen for its session, where they differ
   * from the usual ones.
   */
  controlsOfEvent: (eventId: string) => Partial<HostControls>
  /** Whether people at this room's door may be waiting for another session than the running one. */
  isSessionAhead: (room: LiveRoom) => boolean
}

/** Somebody at the door who doesn't run the room. */
export interface DoorVisitor {
  registrationToken: string
  /** The event that their address names. */
  webinarId: string
  wasInside: boolean
  accountUserId: string | null
}

const lives = new WeakMap<Platform, LivePlatform>()

/** The live rooms of a platform; other families ask them who is where. */
export function liveOf(platform: Platform): LivePlatform {
  const known = lives.get(platform)
  if (known) return known
  const live: LivePlatform = {
    platform,
    rooms: new LiveRooms(platform),
    messageAccepted: createSignal(),
    messageDropped: createSignal(),
    messageRewritten: createSignal(),
    peopleChanged: createSignal(),
    guestLeft: createSignal(),
    nextPatientCame: createSignal(),
    visitIsUnrecorded: createSignal(),
    nextTalkBegins: createSignal(),
    webinarEnded: createSignal(),
    showIsClosed: createSignal(),
    isPaused: false,
    isRegistered: () => false,
    registrationOf: () => null,
    beginAskedEvent: () => {},
    isSpeaker: () => false,
    addressOf: () => null,
    controlsOfEvent: () => ({}),
    isSessionAhead: () => false,
  }
  lives.set(platform, live)
  platform.events.on('platform.reset', () => {
    live.isPaused = false
  })
  return live
}
