/*
 * Shows a camera and a microphone icon with one sentence that states how the guest will join.
 */
import { Mic, MicOff, Video, VideoOff } from 'lucide-react'
import { text, useTranslation } from '@/lib/language/translate'

/**
 * Each combination has a whole sentence of its own, so that a translation need not be pieced
 * together from fragments.
 */
const SENTENCES = {
  both: text("You'll join with camera and microphone on"),
  camera: text("You'll join with your camera on and your microphone off"),
  microphone: text("You'll join with your microphone on and your camera off"),
  none: text("You'll join with camera and microphone off"),
} as const

/**
 * The first two checks cover a camera that is on, so the last line only has to look at the
 * microphone: camera off and microphone on gives `microphone`.
 */
function sentenceFor(cameraOn: boolean, micOn: boolean) {
  if (cameraOn && micOn) return SENTENCES.both
  if (cameraOn) return SENTENCES.camera
  return micOn ? SENTENCES.microphone : SENTENCES.none
}

/** Says whether others will see and hear the guest right after the entry. */
export function DeviceSummary({ cameraOn, micOn }: { cameraOn: boolean; micOn: boolean }) {
  const t = useTranslation()
  // The chosen icons need capitalised names, since JSX treats lowercase tags as plain HTML
  // elements.
  const Camera = cameraOn ? Video : VideoOff
  const Microphone = micOn ? Mic : MicOff
  return (
    <p className="flex gap-2 text-sm text-muted-foreground">
      <Camera aria-hidden className="size-4 h-lh shrink-0" />
      <Microphone aria-hidden className="size-4 h-lh shrink-0" />
      {t(sentenceFor(cameraOn, micOn))}
    </p>
  )
}
