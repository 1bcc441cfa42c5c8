/*
 * Turns changes of the room's recording into short cards that disappear by themselves. The room
 * and media states are reduced to one of three phases, the new phase is compared with the last
 * known one, and a difference picks the card to show. The component holds the current card, starts
 * the watcher for as long as it is mounted, and lets a timer clear the card.
 */
import { CircleDot, Pause, Square } from 'lucide-react'
import { useEffect, useState } from 'react'
import { text, useTranslation } from '@/lib/language/translate'
import { StudioNotice } from '../../../controls/StudioNotice'
import type { Studio } from '../../../state/Studio'
import { useStudio } from '../../../state/useStudio'
import { watchAll } from '../../../state/watch'

const SHOWN_MS = 7_000

const ALERTS = {
  started: {
    icon: CircleDot,
    title: text('Recording started'),
    message: text('This session is being recorded.'),
  },
  stopped: {
    icon: Square,
    title: text('Recording stopped'),
    message: text('This session is no longer being recorded.'),
  },
  paused: { icon: Pause, title: text('Recording paused'), message: text('The host has paused recording.') },
  unhosted: {
    icon: Pause,
    title: text('Recording paused'),
    message: text('No host is here now. What you say is not recorded.'),
  },
  resumed: {
    icon: CircleDot,
    title: text('Recording resumed'),
    message: text('The host has resumed recording this session.'),
  },
}

type AlertKind = keyof typeof ALERTS
type Phase = 'off' | 'on' | 'paused'

function alertFor(before: Phase, now: Phase, hostId: string | null): AlertKind {
  // The order matters: a recording first seen when already paused is still announced as started,
  // because the phase before it was off. The caller passes only two differing phases.
  if (before === 'off') return 'started'
  if (now === 'off') return 'stopped'
  if (now === 'on') return 'resumed'
  return hostId ? 'paused' : 'unhosted'
}

/** Tells of each change of the recording since this person came in. How it stood when they came is no news. */
export function followRecordingAlerts(
  { room, media }: Studio,
  onAlert: (kind: AlertKind) => void,
  signal: AbortSignal,
) {
  // Null means that there is nothing to compare with yet, so the next settled phase is stored
  // without a card. Leaving the room sets it back to null.
  let known: Phase | null = null
  const read = () => {
    const { recording, hostControlsSnapshotReady } = room.get()
    return {
      isInside: media.get().joined && hostControlsSnapshotReady,
      isRecording: recording.isRecording,
      status: recording.recordingStatus,
    }
  }
  const onChange = ({ isInside, isRecording, status }: ReturnType<typeof read>) => {
    if (!isInside) return void (known = null)
    // A transition announces nothing and keeps the earlier phase: on, stopping, off still ends in
    // "stopped". Someone who comes in during a transition begins from off, so they hear of a start
    // that completes but not of a stop that does.
    if (status === 'starting' || status === 'stopping') return void (known ??= 'off')
    const whileRecording = status === 'paused' ? 'paused' : 'on'
    const phase = isRecording ? whileRecording : 'off'
    if (known !== null && known !== phase) onAlert(alertFor(known, phase, room.get().currentHostId))
    known = phase
  }
  watchAll([room, media], read, onChange, signal)
}

/** For everybody but the host: a card when the recording starts, pauses, resumes or stops. */
export function RecordingAlerts() {
  const t = useTranslation()
  const studio = useStudio()
  // The kind is wrapped in a new object each time, so a second alert of the same kind still
  // changes the state and restarts the timer.
  const [alert, setAlert] = useState<{ kind: AlertKind } | null>(null)
  useEffect(() => {
    const mounted = new AbortController()
    followRecordingAlerts(studio, (kind) => setAlert({ kind }), mounted.signal)
    return () => mounted.abort()
  }, [studio])
  useEffect(() => {
    if (!alert) return undefined
    const timer = setTimeout(() => setAlert(null), SHOWN_MS)
    return () => clearTimeout(timer)
  }, [alert])
  if (!alert) return null
  const { icon, title, message } = ALERTS[alert.kind]
  return (
    <StudioNotice
      icon={icon}
      severity={icon === CircleDot ? 'error' : 'info'}
      title={t(title)}
      message={t(message)}
    />
  )
}
