// oxlint-disable jsx-a11y/media-has-caption -- a sound effect has no words
import { Volume2 } from 'lucide-react'
import { useEffect, useEffectEvent, useRef, useState, useSyncExternalStore } from 'react'
import { recordOf, textOf, type AnyRecord, firstText } from '@protocol/fields'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { logger } from '@/lib/logging/logger'
import {
  getNotificationSoundGate,
  subscribeNotificationSoundGate,
} from '@/lib/platform/notificationSoundGate'
import { safeLink } from '@/lib/safety/safeLink'
import { isMeetingSoundOff } from '@/stage/audio/meetingSound'
import type { ElementRendererProps } from '../../layer/ElementStage'
import { DEFAULT_AUDIO_VOLUME } from '../../records/media/audio'
import { clampVolume } from '../../records/media/playback'
import { playOnChosenSpeaker } from '../playback/playOnChosenSpeaker'

/** The effect stays this much longer, for pages that loaded the sound later than the host's. */
const LATE_PAGES_MS = 800

/** Plays a sound once, unseen. It reports its end once, also when the sound cannot be played. */
export function SoundEffectStageRenderer({
  sound,
  onSoundEnd,
}: {
  sound: AnyRecord
  onSoundEnd?: () => void
}) {
  const ref = useRef<HTMLAudioElement>(null)
  // The address may stand under one of four keys. Without a usable one the sound ends as soon as
  // it is mounted.
  const address = safeLink(firstText(sound, 'url', 'file_url', 'fileUrl', 'src'))
  // A volume under playback wins over one on the sound itself, then comes the default. Percent
  // becomes the element's range of 0 to 1, so 40 gives 0.4.
  const volume = clampVolume(recordOf(sound.playback).volume ?? sound.volume ?? DEFAULT_AUDIO_VOLUME) / 100
  const isGated = useSyncExternalStore(subscribeNotificationSoundGate, getNotificationSoundGate)
  const isSoundOff = useLive(isMeetingSoundOff)
  const muted = isGated || isSoundOff
  // Reads the newest callback without being a dependency. The parent passes a new function on each
  // render, which would otherwise start the sound again.
  const reportEnd = useEffectEvent(() => onSoundEnd?.())

  // Stands before the effect that plays, so the first sound starts with its volume and mute set.
  // Kept apart from it, a change of either does not restart the sound.
  useEffect(() => {
    if (ref.current) Object.assign(ref.current, { volume, muted })
  }, [volume, muted])

  useEffect(() => {
    const player = ref.current
    if (!player || !address) return reportEnd()
    const playing = new AbortController()
    const { signal } = playing
    // Aborting first removes both listeners and silences the catch below. A broken file can fire
    // an error and also reject the play call, yet only one end is reported.
    const finish = () => {
      playing.abort()
      reportEnd()
    }
    player.addEventListener('ended', finish, { signal })
    player.addEventListener('error', finish, { signal })
    playOnChosenSpeaker(player, signal)
    player.src = address
    // A refusal by the browser to play counts as an end too, or the effect would stay on stage
    // forever. After an abort the rejection belongs to a sound that has ended or been replaced.
    player.play().catch((error: unknown) => {
      if (signal.aborted) return
      logger.warn('[SoundEffectStageRenderer] Failed to play sound effect:', error)
      finish()
    })
    return () => {
      playing.abort()
      player.pause()
    }
  }, [address])

  return <audio ref={ref} aria-hidden tabIndex={-1} preload="auto" data-diag="sound-effect" />
}

/** A sound effect on a stage, removed at its end. A preview only shows its name. */
export default function SoundEffectRenderer({ element, isStaged, stage }: ElementRendererProps) {
  const t = useTranslation()
  const [hasEnded, setHasEnded] = useState(false)
  // Reads the stage as it is when the timer fires, not as it was when the sound ended.
  const takeOff = useEffectEvent(() => {
    if (stage.isPlaybackAuthority || isStaged) stage.actions.takeOff?.(element)
  })
  // A change of authority after the end starts the wait anew, so a page that gains it later still
  // removes the element.
  useEffect(() => {
    if (!hasEnded) return
    const timer = setTimeout(takeOff, LATE_PAGES_MS)
    return () => clearTimeout(timer)
    // Another page may take over the stage only after the end.
  }, [hasEnded, stage.isPlaybackAuthority])
  if (stage.view === 'preview') {
    return (
      <div className="absolute inset-0 m-auto flex size-fit max-w-4/5 flex-col items-center gap-1 rounded-3xl border border-white/15 bg-black/75 px-14 py-9 text-center text-white">
        <Volume2 aria-hidden className="mb-3 size-12 text-stage-success" />
        <p className="text-2xl font-semibold wrap-anywhere">
          {element.name || textOf(element.data.name) || t('Sound Effect')}
        </p>
        <p className="text-white/65">{t('One-shot trigger sound')}</p>
      </div>
    )
  }
  // A change of the key mounts a new player, which plays the sound from its beginning.
  return (
    <SoundEffectStageRenderer
      key={String(isStaged)}
      sound={element.data}
      onSoundEnd={() => setHasEnded(true)}
    />
  )
}
