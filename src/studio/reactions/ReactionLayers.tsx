/*
 * Feeds what the room reports into the shared reaction state and draws that state over the stage.
 * The room is watched for as long as the component is mounted, while the layers read the results
 * through `useLive`. Bubbles on tiles take another path: the stage draws them with a renderer
 * handed to it here.
 */
import { useEffect } from 'react'
import { CelebrationEffectsLayer } from '@/audience/reactions/CelebrationEffectsLayer'
import { HypeTrainBanner } from '@/audience/reactions/HypeTrainBanner'
import { TileReaction } from '@/audience/reactions/TileReaction'
import { useLive } from '@/lib/live/useLive'
import { ReactionEffectLayer } from '@/stage/overlays/effects/ReactionEffectLayer'
import type { Studio } from '../state/Studio'
import { useStudio, useStudioRole } from '../state/useStudio'
import { watch, watchAll } from '../state/watch'
import { reactionsOf } from './StudioReactions'

function followReactions(studio: Studio, signal: AbortSignal): void {
  const { room, stageInputs } = studio
  const { stream, takeFromRoom, takeHands } = reactionsOf(studio)
  // Both ids are passed so that a reaction can be matched to the tile by either one.
  stageInputs.patch({
    renderTileOverlay: ({ id, participantId }) => <TileReaction stream={stream} ids={[id, participantId]} />,
  })
  watch(room, ({ raisedHands }) => raisedHands, takeHands, signal)
  // Picks out the three fields that matter here, leaving other room changes aside.
  const read = () => {
    const { lastReceivedEffect, lastReceivedReaction, serverReactionCount } = room.get()
    return { lastReceivedEffect, lastReceivedReaction, serverReactionCount }
  }
  watchAll(
    [room],
    read,
    ({ serverReactionCount }) => {
      // New reactions are taken in before the stream is reconciled with the server's count; a
      // missing count is treated as 0.
      takeFromRoom()
      stream.reconcileFromServer(serverReactionCount ?? 0)
    },
    signal,
  )
}

/** Shows everybody's reactions: effects, bubbles on tiles, the hype train and celebrations. */
export default function ReactionLayers() {
  const studio = useStudio()
  const { isRecorder } = useStudioRole()
  const { stream, effects, view, celebrations } = reactionsOf(studio)
  const activeEffect = useLive(effects)
  const combo = useLive(stream.combo)
  const { focusMode } = useLive(view)
  useEffect(() => {
    const mounted = new AbortController()
    followReactions(studio, mounted.signal)
    // One abort ends both watches.
    return () => mounted.abort()
  }, [studio])
  // Focus mode hides effects and the hype train, but not celebrations.
  return (
    <>
      <CelebrationEffectsLayer overlays={useLive(celebrations)} />
      {!focusMode && (
        <ReactionEffectLayer
          activeEffect={activeEffect}
          onEffectComplete={effects.clear}
          isRecorderMode={isRecorder}
        />
      )}
      {!focusMode && combo && (
        <div className="pointer-events-none fixed inset-0 top-[var(--studio-topbar-clearance,0px)] z-195">
          <HypeTrainBanner combo={combo} />
        </div>
      )}
    </>
  )
}
