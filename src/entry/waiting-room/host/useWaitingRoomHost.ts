/*
 * Ties one `WaitingRoomHost` object to a component and hands back its state merged with its
 * actions. The object is keyed by the meeting and host ids; effects pass it the sound setting and
 * enter it while the hook is on, and a store subscription rerenders the caller when its state
 * changes.
 */
import { useEffect, useSyncExternalStore } from 'react'
import { useKeyed } from '../useKeyed'
import type { HostPlace, HostState } from './HostStay'
import { openHostStay } from './openHostStay'
import { WaitingRoomHost } from './WaitingRoomHost'

export interface WaitingRoomHostInputs extends HostPlace {
  enabled?: boolean
  /** Whether newcomers ring. */
  arrivalSoundEnabled?: boolean
}

type WaitingRoomHostActions = Omit<WaitingRoomHost, 'store' | 'enter' | 'setArrivalSound'>
export type WaitingRoomHostValue = HostState & WaitingRoomHostActions

/** Manages the waiting room of a live room for as long as the screen stands. */
export function useWaitingRoomHost({
  meetingId,
  hostId,
  enabled = true,
  arrivalSoundEnabled = false,
}: WaitingRoomHostInputs): WaitingRoomHostValue {
  const isOn = enabled && meetingId !== ''
  const place = { meetingId, hostId }
  // The key is a string because `place` is a new object on each render and would not compare equal
  // to the last one.
  const host = useKeyed(JSON.stringify(place), () => new WaitingRoomHost(place))

  useEffect(() => host.setArrivalSound(arrivalSoundEnabled), [host, arrivalSoundEnabled])
  // Whatever `enter` returns becomes the effect's cleanup, so it runs when the hook is turned off,
  // the host object changes or the screen unmounts. An empty meeting id counts as off.
  useEffect(() => (isOn ? host.enter(openHostStay) : undefined), [host, isOn])

  const state = useSyncExternalStore(host.store.subscribe, host.store.get)
  return {
    ...state,
    reconnectWaitingRoom: host.reconnectWaitingRoom,
    consumeWaitingRoomArrivals: host.consumeWaitingRoomArrivals,
    admitParticipant: host.admitParticipant,
    admitAll: host.admitAll,
    denyParticipant: host.denyParticipant,
    denyAll: host.denyAll,
    sendMessage: host.sendMessage,
    triggerAutoAdmitRegistered: host.triggerAutoAdmitRegistered,
  }
}
