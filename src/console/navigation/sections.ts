/*
 * Holds the table from which the console's addresses and sub-tabs are worked out. `locationOfTab`
 * looks a `tab` value up among the section ids, section aliases and sub-tab values gathered from
 * here, then picks the sub-tab within that section. `visibleSubtabs` filters the same entries by
 * `onlyFor`. The ids also tie in with the sidebar, where an item is marked when its id equals the
 * section's, unless a `urlAliases` match comes first.
 */
import { text } from '@/lib/language/translate'

/**
 * `id`, `urlTab` and `aliases` all select the sub-tab. With `urlTab` a sub-tab can answer to its
 * section's own id: "rooms" opens "my-rooms", and "settings" opens "profile".
 */
export interface ConsoleSubtab {
  id: string
  label: string
  /** The `tab` value that choosing it writes; its id unless said otherwise. */
  urlTab?: string
  /** Further `tab` values that select it. */
  aliases?: readonly string[]
  /** "clinic": for a clinic's people who may see patients' visits. */
  onlyFor?: 'owner' | 'clinic' | 'desktop'
}

/**
 * A value listed in the section's `aliases` names no sub-tab, so it opens the first one. To reach
 * a particular sub-tab, the value belongs in that sub-tab's own `aliases`, as "presets" does for
 * "templates".
 */
export interface SectionEntry {
  title: string
  eyebrow: string
  /** `tab` values that lead here, besides the section's id and those of its sub-tabs. */
  aliases?: readonly string[]
  /** The first one is the default. */
  subtabs?: readonly ConsoleSubtab[]
}

/**
 * Keep each `tab` value within one section: the lookup is a map built in this order, so a value
 * repeated in a later section would take over the earlier one's links. Moving a sub-tab to the
 * front of its list changes the default. `satisfies` checks the entries while keeping their exact
 * keys.
 */
const SECTIONS = {
  dashboard: { title: text('Dashboard'), eyebrow: text('Studio · Home') },
  sessions: {
    title: text('Sessions'),
    eyebrow: text('Studio · Schedule & Library'),
    subtabs: [
      {
        id: 'sessions',
        label: text('Sessions'),
        aliases: ['new-session', 'schedule', 'upcoming', 'meeting-history', 'history', 'webinars'],
      },
      { id: 'recordings', label: text('Recordings'), aliases: ['media'] },
      { id: 'clips', label: text('Clips') },
    ],
  },
  rooms: {
    title: text('Rooms'),
    eyebrow: text('Studio · Room Access'),
    aliases: ['room-settings'],
    subtabs: [
      { id: 'my-rooms', label: text('My Rooms'), urlTab: 'rooms' },
      { id: 'other-rooms', label: text('Other Rooms') },
    ],
  },
  'studio-assets': {
    title: text('Studio Assets'),
    eyebrow: text('Reusable Studio Elements'),
    subtabs: [
      { id: 'elements', label: text('Elements') },
      { id: 'templates', label: text('Room Presets'), aliases: ['presets'] },
      { id: 'event-landing', label: text('Event Landing Pages') },
    ],
  },
  monetize: {
    title: text('Monetize'),
    eyebrow: text('Revenue & Sales'),
    subtabs: [
      { id: 'products', label: text('Products') },
      { id: 'orders', label: text('Orders') },
      { id: 'leads', label: text('Leads') },
      { id: 'signed-contracts', label: text('Contracts') },
    ],
  },
  branding: { title: text('Branding'), eyebrow: text('Brand Kit'), aliases: ['brand-kit'] },
  analytics: {
    title: text('Analytics'),
    eyebrow: text('Engagement & Performance'),
    aliases: ['engagement', 'cohosts'],
  },
  affiliate: {
    title: text('Referrals & Rewards'),
    eyebrow: text('Growth'),
    aliases: ['affiliates', 'affiliate-management', 'referrals-rewards', 'referrals-management'],
  },
  settings: {
    title: text('Settings'),
    eyebrow: text('Account & Workspace'),
    aliases: ['notetaker', 'ai-suite', 'email-templates', 'sales-queue'],
    subtabs: [
      { id: 'profile', label: text('Profile'), urlTab: 'settings' },
      { id: 'account', label: text('Account Settings') },
      {
        id: 'team-users',
        label: text('Team & Users'),
        aliases: ['team', 'roles', 'members'],
        onlyFor: 'owner',
      },
      { id: 'integrations', label: text('Integrations') },
      { id: 'handoff-logs', label: text('Logs'), onlyFor: 'clinic' },
      { id: 'desktop', label: text('Desktop App'), onlyFor: 'desktop' },
    ],
  },
  support: { title: text('Support'), eyebrow: text('Help & Contact') },
  system: {
    title: text('Platform Admin'),
    eyebrow: text('Admin'),
    aliases: ['audit-log', 'platform-alerts'],
  },
} satisfies Record<string, SectionEntry>

/**
 * The union of the literal keys above. Annotating `SECTIONS` as a record of strings would widen it
 * to `string`, and mistyped section names would then compile.
 */
export type ConsoleSection = keyof typeof SECTIONS

/** The sections of the console: their titles, their sub-tabs, and the `tab` values that lead to them. */
export const CONSOLE_SECTIONS: Readonly<Record<ConsoleSection, SectionEntry>> = SECTIONS
