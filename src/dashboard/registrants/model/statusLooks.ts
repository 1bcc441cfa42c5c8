import { text, translate } from '@/lib/language/translate'

/** Colors of badges, each readable on both themes. */
export const BADGE_TINTS = {
  cyan: 'border-cyan-500/30 bg-cyan-500/12 text-cyan-800 dark:text-cyan-300',
  green: 'border-success/30 bg-success/12 text-success',
  emerald: 'border-emerald-500/30 bg-emerald-500/12 text-emerald-800 dark:text-emerald-300',
  yellow: 'border-yellow-500/35 bg-yellow-500/12 text-yellow-800 dark:text-yellow-300',
  amber: 'border-warning/30 bg-warning/12 text-warning',
  orange: 'border-orange-500/30 bg-orange-500/12 text-orange-800 dark:text-orange-300',
  sky: 'border-sky-500/30 bg-sky-500/12 text-sky-800 dark:text-sky-300',
  blue: 'border-blue-500/30 bg-blue-500/12 text-blue-800 dark:text-blue-300',
  purple: 'border-primary/40 bg-primary/12 text-highlight',
  red: 'border-destructive/40 bg-destructive/12 text-destructive',
  slate: 'border-input bg-muted text-foreground/80',
  gray: 'border-input bg-transparent text-muted-foreground',
} as const

const look = (label: string, tint: keyof typeof BADGE_TINTS) => ({ label, classes: BADGE_TINTS[tint] })

/** The statuses of a registration, in the order in which lists offer them. */
export const REGISTRATION_STATUS_LOOKS: ReadonlyMap<string, ReturnType<typeof look>> = new Map([
  ['registered', look(text('Registered'), 'cyan')],
  ['approved', look(text('Approved'), 'green')],
  ['pending_approval', look(text('Pending'), 'yellow')],
  ['waitlisted', look(text('Waitlisted'), 'sky')],
  ['rejected', look(text('Rejected'), 'red')],
  ['attended', look(text('Attended'), 'green')],
  ['partial_attendance', look(text('Partial'), 'amber')],
  ['no_show', look(text('No show'), 'gray')],
  ['in_waiting_room', look(text('Waiting room'), 'purple')],
  ['active', look(text('Live now'), 'emerald')],
  ['left', look(text('attendance|Left'), 'slate')],
  ['removed', look(text('Removed'), 'red')],
  ['replay_viewer', look(text('Replay'), 'blue')],
  ['cancelled', look(text('Cancelled'), 'gray')],
])

const labelOf = (status: string) =>
  REGISTRATION_STATUS_LOOKS.get(status || 'registered')?.label ?? status.replaceAll('_', ' ')

/** Removes the context of a key such as "attendance|Left", which has no translation in English. */
export const withoutContext = (label: string): string => label.replace(/^\w+\|/, '')

/** A status in English, for files. */
export const englishStatusLabel = (status: string): string => withoutContext(labelOf(status))

/** A status in the interface's language. */
export const statusLabel = (status: string): string => withoutContext(translate(labelOf(status)))
