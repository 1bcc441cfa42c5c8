/*
 * Offers the choices for a scene's transition: what can end the scene, and in which style. Every
 * label, hint and summary goes through `text`. Code that reads `awaits` must allow for undefined,
 * since the time-based trigger has none.
 */
import { BarChart3, Clock, Presentation, Timer, Video } from 'lucide-react'
import { text } from '@/lib/language/text'

/** What can end a scene. All but the first wait for an element of one kind. */
export const TRANSITION_TRIGGERS = [
  { value: 'time', label: text('Time-based'), description: text('After X seconds'), icon: Clock },
  {
    value: 'video_end',
    label: text('Video Ends'),
    description: text('When video element completes'),
    icon: Video,
    awaits: {
      kind: 'video',
      label: text('Video Element'),
      hint: text('Select video...'),
      summary: text('When video ends'),
    },
  },
  {
    value: 'poll_end',
    label: text('Poll Ends'),
    description: text('When poll closes'),
    icon: BarChart3,
    awaits: {
      kind: 'poll',
      label: text('Poll Element'),
      hint: text('Select poll...'),
      summary: text('When poll ends'),
    },
  },
  {
    value: 'timer_end',
    label: text('Timer Ends'),
    description: text('When countdown reaches zero'),
    icon: Timer,
    awaits: {
      kind: 'timer',
      label: text('Timer Element'),
      hint: text('Select timer...'),
      summary: text('When timer ends'),
    },
  },
  {
    value: 'presentation_end',
    label: text('Presentation Ends'),
    description: text('When slides complete'),
    icon: Presentation,
    awaits: {
      kind: 'presentation',
      label: text('Presentation Element'),
      hint: text('Select presentation...'),
      summary: text('When presentation ends'),
    },
  },
]

/**
 * `as const` keeps each `value` as a literal, so a type such as 'cut' | 'fade' | 'slide' can be
 * derived from this list. The triggers above lack it, so their `value` is a plain string to the
 * compiler.
 */
export const TRANSITION_STYLES = [
  { value: 'cut', label: text('Cut (instant)') },
  { value: 'fade', label: text('Fade') },
  { value: 'slide', label: text('Slide') },
] as const
