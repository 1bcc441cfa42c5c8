import { hasVirtualClock } from '@/lib/time/realTime'
import type { ElementRendererProps } from '../../layer/ElementStage'
import { SyncedStageVideo } from './SyncedStageVideo'

/** A video element on a stage. One that is only staged plays for its host alone, who is then its authority. */
export default function VideoRenderer({ element, isStaged, stage }: ElementRendererProps) {
  const { setRuntime, reportEnd, takeOff } = stage.actions
  const isHost = stage.view === 'host'
  return (
    <SyncedStageVideo
      key={String(isStaged)}
      video={{ ...element.data, name: element.name }}
      elementId={element.id}
      playbackState={element.data._videoRuntime}
      isHost={isHost || stage.view === 'preview'}
      isBroadcastAuthority={stage.isPlaybackAuthority || isStaged}
      allowLocalAudio={stage.view === 'attendee'}
      isTimelineRender={hasVirtualClock()}
      onPlaybackUpdate={(runtime) => setRuntime?.(element, { _videoRuntime: runtime })}
      onStop={takeOff && (() => takeOff(element))}
      onVideoEnd={() => {
        reportEnd?.(element)
        if (!isStaged) takeOff?.(element)
      }}
    />
  )
}
