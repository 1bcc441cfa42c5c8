import type { Finder } from './Finder'

export type TourArea =
  | 'doors'
  | 'home'
  | 'sessions'
  | 'recordings'
  | 'rooms'
  | 'elements'
  | 'monetize'
  | 'contracts'
  | 'branding'
  | 'analytics'
  | 'referrals'
  | 'settings'
  | 'support'
  | 'agency'
  | 'staff'
  | 'public'
  | 'attendee'
  | 'assistant'
  | 'clinic'
  | 'studio'

/** The English name of a button, tab, link or menu entry ("{name}" stands for anything), or a field to fill. */
export type Step = string | { fill: string; with: string }

/** One screen of the product: who opens it, where, and what they press until it is there. */
export interface TourScreen {
  area: TourArea
  /** Unique in its area; names the picture. */
  name: string
  /** First name of a person of the `checks` seed who is signed in ("host" for the demo host); a visitor when absent. */
  by?: string
  /** If missing: the previous screen, with its dialogs closed. */
  at?: string | ((find: Finder) => Promise<string>)
  press?: readonly Step[]
  /** Refused requests that belong to this screen. */
  refused?: RegExp
}
