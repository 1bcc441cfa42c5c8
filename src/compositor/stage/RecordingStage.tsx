/*
 * Draws one moment of a recorded session at a fixed page size, from the frame in the scene's live
 * state. The recorded layout is scaled to that page and gives the regions where video lies
 * beneath. The backdrop is cut open at all of them, while tiles are laid over the camera regions
 * only. Holes and tiles take their corner radius from the same branding, the tiles by way of the
 * surroundings context, so their edges meet. Dismissals and finished effects go back to the scene
 * through its callbacks.
 */
import { idText, recordOf } from '@protocol/fields'
import { useStageDockRef } from '@/components/stage-docks/stageDocks'
import { useLive } from '@/lib/live/useLive'
import { useGoogleFonts } from '@/lib/look/webFonts'
import { BrandWatermark } from '@/stage/overlays/BrandWatermark'
import { ReactionEffectLayer } from '@/stage/overlays/effects/ReactionEffectLayer'
import { readLiveBranding } from '@/stage/rules/branding/liveBranding'
import {
  brandVariables,
  StageSurroundingsContext,
  useStageSurroundings,
} from '@/stage/tile/StageSurroundings'
import { tileFrameStyle } from '@/stage/tile/tileFrameStyle'
import type { RecordingFrame } from '../timeline/timelineIndex'
import { OffscreenSpeakersNote } from './OffscreenSpeakersNote'
import { backdropPath, readRecordedLayout, RENDER_HEIGHT, RENDER_WIDTH } from './recordedLayout'
import { RecordingElementLayer } from './RecordingElementLayer'
import type { RecordingScene } from './RecordingScene'
import { RecordingTile } from './RecordingTile'

const RENDER_BACKDROP_COLOR = '#060e1b'

/** The ground with a clear hole for each region. A background video lies on it, and has the same holes. */
function StageBackdrop({ path, isFilled }: { path: string; isFilled: boolean }) {
  // With no recorded layout the path is the bare page outline, and filling it would cover
  // everything, so the caller turns the fill off then. Even-odd must be named for the fill and for
  // the clip alike, or the inner outlines might not count as holes.
  return (
    <>
      {isFilled && (
        <svg aria-hidden width={RENDER_WIDTH} height={RENDER_HEIGHT} className="absolute inset-0">
          <path d={path} fill={RENDER_BACKDROP_COLOR} fillRule="evenodd" />
        </svg>
      )}
      <div
        ref={useStageDockRef('backdrop')}
        data-studio-stage-overlay=""
        className="absolute inset-0"
        style={{ clipPath: `path(evenodd, "${path}")` }}
      />
    </>
  )
}

function People({
  frame: { layout, roster, speakerUid, session, branding: brand },
}: {
  frame: RecordingFrame
}) {
  const branding = readLiveBranding(brand)
  const host = { hostAgoraUid: idText(session.hostAgoraUid) || null }
  // The spread comes first so that the recording's own branding, host and recorder mode win over
  // whatever surrounds the page.
  const surroundings = { ...useStageSurroundings(), branding, host, isRecorderMode: true }
  const { regions, noteBand } = readRecordedLayout(layout)
  const cameras = regions.filter(({ isCamera }) => isCamera)
  // Counts roster entries without a camera region: with five people and three of them on camera it
  // is 2. A region of another kind with the same uid does not make its person count as visible.
  const offscreen = Object.keys(roster).filter((uid) => !cameras.some((camera) => camera.uid === uid)).length
  useGoogleFonts([branding.font])
  return (
    <StageSurroundingsContext value={surroundings}>
      <StageBackdrop
        path={backdropPath(regions, tileFrameStyle(branding).outer.borderRadius)}
        isFilled={!!layout}
      />
      <div style={brandVariables(branding)}>
        {cameras.map((region) => (
          <RecordingTile
            key={region.uid}
            region={region}
            person={recordOf(roster[region.uid])}
            isActiveSpeaker={region.uid === speakerUid}
          />
        ))}
      </div>
      <BrandWatermark branding={brand} />
      {noteBand && offscreen > 0 && <OffscreenSpeakersNote count={offscreen} band={noteBand} />}
    </StageSurroundingsContext>
  )
}

/** One moment of a recorded session; nothing before the first seek. */
export function RecordingStage({ scene }: { scene: RecordingScene }) {
  const { frame, activeEffect, dismissed } = useLive(scene.state)
  return (
    <>
      {frame && <People frame={frame} />}
      {frame && <RecordingElementLayer frame={frame} dismissed={dismissed} onDismiss={scene.dismiss} />}
      <ReactionEffectLayer activeEffect={activeEffect} onEffectComplete={scene.endEffect} />
    </>
  )
}
