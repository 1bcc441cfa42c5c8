import { useState } from 'react'
import { mayBeNamesOfOne } from '@protocol/oxa/spokenNames'
import { initialMicOnForEntry } from '@/entry/prejoin/entryRules'
import type { PrejoinChoice } from '@/entry/prejoin/prejoinChoice'
import { getUserId, type User } from '@/lib/session/user'
import { rememberRoomDisplayName } from '@/realtime/room/client/people/roomDisplayName'
import { clearRoomAdmissionGrants, getLiveAdmissionGrant } from '@/realtime/room/credentials/admissionGrants'
import { takeVisitInviteToken } from '@/realtime/room/credentials/clinic/visitInvite'
import { getWarmHandoffCredentials } from '@/realtime/room/credentials/clinic/warmHandoffClaim'
import {
  forgetRoomPasswordToken,
  readRoomPasswordToken,
  storeRoomPasswordToken,
} from '@/realtime/room/credentials/roomPassword'
import { isPatient } from '../state/isPatient'
import type { StudioRoom } from '../state/StudioEntry'
import { gateStep } from './gateStep'
import { entryGateState } from './lookups/entryGateState'
import { readStudioRoom } from './lookups/lookUpRoom'
import { useEntryLookups } from './lookups/useEntryLookups'
import { renewParticipantId } from './participantId'
import * as memory from './prejoinMemory'
import { buildStudioAddress, noteInAddress, type StudioAddress } from './studioAddress'

/** How far somebody has come on the way in. */
interface Progress {
  /** The address, with what the person has picked since. */
  address: StudioAddress
  choices: memory.EntryChoices | null
  isExplicit: boolean
  returnsAfterHostEnd: boolean
  hasLostSignIn: boolean
  /** Where the room's door has sent the page; "inside" if it has let the page in. */
  place: 'outside' | 'inside' | 'password' | 'waiting-room'
  /**
   * The key of a room that the server no longer knows; empty for none. It was deleted, or its host has
   * changed its link.
   */
  goneKey: string
  isAdmitted: boolean
  identityEpoch: number
  givenMediaUid: number | null
}

const scopeOf = ({ requestedRoom, webinarId, registrationToken }: StudioAddress) => ({
  roomScope: requestedRoom || webinarId,
  registrationToken,
  webinarId,
})

function begin(address: StudioAddress, user: User | null): Progress {
  const choices = memory.recallPrejoin(scopeOf(address))
  const stored = memory.readPrejoinCompletion()
  const returnsAfterHostEnd = choices !== null && stored.returnsAfterHostEnd === true
  const needsNoAccount = user !== null || address.asksAsGuest || address.recorder !== null
  const hasLostSignIn = choices !== null && stored.hasAccount === true && !needsNoAccount
  const untouched = {
    place: 'outside',
    goneKey: '',
    isAdmitted: false,
    identityEpoch: 0,
    givenMediaUid: null,
  } as const
  return {
    address,
    choices,
    isExplicit: returnsAfterHostEnd,
    returnsAfterHostEnd,
    hasLostSignIn,
    ...untouched,
  }
}

/**
 * Whether to go to the waiting room before asking at the door. There the person learns at once when
 * the host comes.
 */
function isHeldByRoom({ key, standing, record }: StudioRoom): boolean {
  if (memory.wasAdmitted(key)) return false
  if (getWarmHandoffCredentials(key)) return true
  return record.waitingRoomEnabled === true && !standing && !getLiveAdmissionGrant(key)
}

/** The way from a link into its room: where the person stands on it, and the steps that lead on. */
export function useEntryWay(firstAddress: StudioAddress, user: User | null) {
  const [progress, setProgress] = useState(() => begin(firstAddress, user))
  const advance = (changes: Partial<Progress>) => setProgress((before) => ({ ...before, ...changes }))
  const { address, choices, place, goneKey } = progress
  const isInside = place === 'inside'
  const lookups = useEntryLookups(address, getUserId(user), { isInside, goneKey })
  const { lookup, isPending, isRoomMissing, registration, isVisitRoom } = lookups
  const found = lookup?.to === 'room' ? lookup : null
  const room = found?.room ?? readStudioRoom(address.requestedRoom || address.webinarId)
  const isGone = goneKey !== '' && (isRoomMissing || room.key === goneKey)
  const isManager = room.standing !== null
  const isNew = !isManager && !progress.isExplicit
  const isGuest = user === null || (found !== null && !isManager)
  const isMicOnByRule = initialMicOnForEntry({ isGuest, room: found?.room.record })

  const lacksPassword = room.requiresPassword && isNew && !readRoomPasswordToken(room.key)
  const waitsForSession = !isManager && memory.isWaitingForSession(scopeOf(address))
  const isExpected = progress.isAdmitted || registration?.isSpeaker === true
  const step = gateStep({
    isRecorder: address.recorder !== null,
    isInside,
    isLookupPending: isPending,
    hasLostSignIn: progress.hasLostSignIn,
    isRoomMissing: isRoomMissing && !isGone,
    leadsTo: lookup?.to ?? null,
    closedBecause: entryGateState({
      roomDeleted: isGone,
      isStillIn: found?.isStillIn === true,
      roomEnded: found?.hasEnded === true && isNew,
      isCancelled: found?.isCancelled === true && isNew,
      visitClosedBecause: isNew ? lookups.visitClosedBecause : null,
      isElsewhere: found?.isElsewhere === true && isNew,
      isManager,
      registration,
    }),
    needsPassword: place === 'password' || lacksPassword,
    isPrejoinComplete: choices !== null,
    mustWait: place === 'waiting-room' || (!isExpected && (isHeldByRoom(room) || waitsForSession)),
  })
  if (step.at === 'live' && !isInside) advance({ place: 'inside' })

  function beginAsAnother() {
    renewParticipantId(room.key, getUserId(user))
    clearRoomAdmissionGrants(room.key)
  }

  const join = ({ name, isCameraOn, isMicOn, selectedRoom, roomId }: PrejoinChoice) => {
    const picked = room.key ? '' : selectedRoom?.channelName || roomId
    const chosenAddress = picked ? { ...address, requestedRoom: picked, isRoomId: true } : address
    const scope = scopeOf(chosenAddress)
    const chosen = { name, isCameraOn, isMicOn }
    // A clinic's front desk may be signed in at the tablet that its patients use one after the other.
    const mayShareTab = user === null || isPatient({ room, isVisitRoom })
    const formerName = mayShareTab && room.key ? memory.readGuestName(room.key) : ''
    const invite = takeVisitInviteToken(room.key) ?? ''
    const isSameGuest = mayBeNamesOfOne(formerName, name) && invite === memory.readGuestInvite(room.key)
    // Another person uses this tab now, and must not inherit what the room knows of the one before.
    if (formerName && !isSameGuest) {
      beginAsAnother()
      memory.forgetAdmission([room.key])
    }
    memory.rememberPrejoin(chosen, {
      ...scope,
      isGuest: user === null,
      waitingForSession: found?.isNotStarted === true,
    })
    if (mayShareTab) {
      memory.rememberGuestName(room.key || scope.roomScope, name)
      memory.rememberGuestInvite(room.key, invite)
    }
    // A person who uses their account's name also gets the new one when they change it in the
    // account.
    const isAccountName = user !== null && name === (user.name ?? user.full_name)
    rememberRoomDisplayName(scope.roomScope, isAccountName ? '' : name, getUserId(user) || null)
    if (picked && selectedRoom)
      window.history.replaceState(window.history.state, '', buildStudioAddress(picked))
    else if (picked) noteInAddress('roomId', picked)
    if (user === null) noteInAddress('guest', 'true')
    advance({ address: chosenAddress, choices: chosen, isExplicit: true })
  }

  const steps = {
    join,
    pick: (pick: string) => advance({ address: { ...address, pick } }),
    goOnAsGuest() {
      noteInAddress('guest', 'true')
      advance({ hasLostSignIn: false })
    },
    waitForNext: () => advance({ choices: null, isExplicit: true }),
    passPassword(token: string) {
      storeRoomPasswordToken(room.key, token)
      advance({ place: 'outside', isExplicit: true })
    },
    admit() {
      memory.rememberAdmission(room.key, scopeOf(address))
      // Somebody who was sent out of the room returns with camera and microphone as they last were.
      const latest = memory.recallPrejoin(scopeOf(address)) ?? choices
      advance({ place: 'outside', isAdmitted: true, isExplicit: true, choices: latest })
    },
    onWaitingRoomRequired: () => advance({ place: 'waiting-room' }),
    /** Looks the link up again: it may name the room by its id, and lead there still. */
    onRoomDeleted: () => advance({ place: 'outside', goneKey: room.key }),
    onRoomPasswordRequired() {
      forgetRoomPasswordToken(room.key)
      advance({ place: 'password' })
    },
    renewIdentity() {
      beginAsAnother()
      advance({ identityEpoch: 1, givenMediaUid: null, isExplicit: true })
    },
    adoptMediaUid: (givenMediaUid: number) => advance({ givenMediaUid }),
  }
  return { ...progress, step, steps, room, lookup, registration, isVisitRoom, isMicOnByRule }
}

export type EntryWay = ReturnType<typeof useEntryWay>
