/*
 * Connects a stage element to SyncedStageVideo: the stage's view decides who is host and who may
 * mute locally, and its actions store playback updates and take the video off. The key changes
 * with isStaged, so going from staged to live mounts a fresh player.
 */
import { createPortal } from 'react-dom'
import { useStageDockTarget } from '@/components/stage-docks/stageDocks'
import type { ElementRendererProps } from '../../layer/ElementStage'
import { stageControls } from '../stageControls'
import { SyncedStageVideo } from './SyncedStageVideo'

/** A video element on a stage. One that is only staged plays for its host alone, who is then its authority. */
export default function VideoRenderer({ element, isStaged, stage }: ElementRendererProps) {
  const { setRuntime, reportEnd, takeOff } = stage.actions
  const isHost = stage.view === 'host'
  const backdrop = useStageDockTarget('backdrop')
  // Previews keep a background video in place. Elsewhere it moves into the backdrop dock, or stays
  // in place while that target is absent.
  const isBehindTiles = element.data.display_mode === 'background' && stage.view !== 'preview'
  const video = (
    <SyncedStageVideo
      key={String(isStaged)}
      video={{ ...element.data, name: element.name }}
      elementId={element.id}
      playbackState={element.data._videoRuntime}
      isHost={isHost || stage.view === 'preview'}
      controlRef={isHost ? stageControls.video : undefined}
      isBroadcastAuthority={stage.isPlaybackAuthority || isStaged}
      allowLocalAudio={stage.view === 'attendee'}
      isTimelineRender={stage.isTimeline}
      onPlaybackUpdate={(runtime) => setRuntime?.(element, { _videoRuntime: runtime })}
      onStop={takeOff && (() => takeOff(element))}
      onVideoEnd={() => {
        reportEnd?.(element)
        // A staged video stays where it is after its end; a live one is taken off once the end is
        // reported.
        if (!isStaged) takeOff?.(element)
      }}
    />
  )
  return isBehindTiles && backdrop ? createPortal(video, backdrop) : video
}
