import { recordOf } from '@protocol/fields'
import { isMicrophoneDucked } from '@/realtime/playback/microphoneDucking'
import type { ElementRendererProps } from '../../layer/ElementStage'
import { stageControls } from '../stageControls'
import { StageAudioPlayer } from './StageAudioPlayer'

/** An audio element on a stage. One that is only staged plays for its host alone. */
export default function AudioRenderer({ element, isStaged, stage }: ElementRendererProps) {
  const { setRuntime, takeOff } = stage.actions
  const runtime = element.data._audioRuntime
  const isPreview = stage.view === 'preview'
  const stop = takeOff && (() => takeOff(element))
  return (
    <StageAudioPlayer
      key={String(isStaged)}
      audio={{ ...element.data, name: element.name }}
      elementId={element.id}
      playbackState={runtime}
      isHost={stage.view === 'host' || isPreview}
      isBroadcastAuthority={stage.isPlaybackAuthority || isStaged}
      embedded={isPreview}
      isUnseen={stage.view === 'recorder'}
      controlRef={isPreview ? undefined : stageControls.audio}
      // The room replaces a slot whole, and whoever comes late needs all of it.
      onPlaybackUpdate={(report) =>
        setRuntime?.(element, { _audioRuntime: { ...recordOf(runtime), ...report } })
      }
      onDuckingChange={isPreview || isStaged ? undefined : isMicrophoneDucked.set}
      onStop={stop}
      onAudioEnd={stage.isPlaybackAuthority && !isStaged ? stop : undefined}
    />
  )
}
