import { useEffect, useMemo } from 'react'
import { ElementLayer } from '@/elements/layer/ElementLayer'
import { isAnsweredKind } from '@/elements/layer/isAnsweredKind'
import { useReadOutElements } from '@/elements/layer/useReadOutElements'
import { useLive } from '@/lib/live/useLive'
import { useStudio, useStudioRole } from '../state/useStudio'
import { stageElementsOf } from './StageElements'
import { describeStage, playsForStage } from './studioStage'

/** The room's elements and the person's previews, over the tiles. */
export default function ElementsOnStage() {
  const studio = useStudio()
  const { isRecorder, controlsStage, isWebinarLike: isWatched } = useStudioRole()
  const elements = stageElementsOf(studio)
  const { isPlaybackAuthority, presenterKey, branding, stageScope, socket } = useLive(
    studio.room,
    (room) => ({
      // What ends while the page is cut off is taken off the stage once it is back.
      isPlaybackAuthority: controlsStage && !room.isReconnecting && playsForStage(room),
      presenterKey: room.presenterKey,
      branding: room.liveBrandKit,
      stageScope: room.stageScope,
      socket: room.socket,
    }),
  )
  const forPerson = controlsStage ? 'host' : 'attendee'
  const view = isRecorder ? 'recorder' : forPerson
  const stage = useMemo(
    // A new socket comes with new actions of the room, so the stage is described anew.
    () => socket && describeStage(studio, { view, isPlaybackAuthority, isWatched, presenterKey, branding }),
    [studio, socket, view, isPlaybackAuthority, isWatched, presenterKey, branding],
  )
  useEffect(() => elements.dropPreviews, [elements, stageScope, controlsStage])
  useReadOutElements(useLive(studio.room, ({ activeElements }) => activeElements))
  const all = useLive(elements)
  const isOnlyStreamed = useLive(studio.room, ({ recording }) => !recording.isRecording) && isRecorder
  const shown = useMemo(
    () => (isOnlyStreamed ? all.filter(({ element }) => !isAnsweredKind(element.type)) : all),
    [all, isOnlyStreamed],
  )
  return stage && <ElementLayer elements={shown} stage={stage} />
}
