/*
 * Describes console screens that need more than a tab's plain address: dialogs, editors and the
 * parts of a webinar's hub. The entries are data; nothing is opened until the tour's guide takes
 * one, resolves its address and presses its steps in order. All of them are opened as the demo
 * host, and each has an address of its own, so none depends on the screen before it. Two small
 * builders fill in what the entries for webinars and campaigns have in common.
 */
import type { Step, TourScreen } from './TourScreen'

/** A section of the hub of a webinar that has people, with what is pressed there. */
const managed = (section: string, name = section, press: readonly Step[] = []): TourScreen => ({
  area: 'sessions',
  name: `manage-${name}`,
  by: 'host',
  // Runs when the screen is opened, because the webinar's id is known only from the seeded record;
  // a missing title throws there. For example, managed('registrants', 'add-registrant', ['Add
  // registrant']) is named "manage-add-registrant", goes to section=registrants with that id, and
  // then presses the button. With a section alone, the section also serves as the name.
  at: async (find) =>
    `/Dashboard?tab=schedule&section=${section}&manage=${await find.sessionId('Scaling support without burnout')}`,
  press,
})

/**
 * These screens share one address and differ only in what is pressed there, so the name has to
 * tell their pictures apart: "new" becomes "campaign-new".
 */
const campaigns = (name: string, press: readonly Step[]): TourScreen => ({
  area: 'sessions',
  name: `campaign-${name}`,
  by: 'host',
  at: '/Dashboard?tab=event-landing',
  press,
})

/** Dialogs and editors of the console that are screens of their own. */
export const CONSOLE_DIALOGS: readonly TourScreen[] = [
  {
    area: 'home',
    name: 'palette',
    by: 'host',
    at: '/Dashboard',
    press: ['Search sessions, rooms, leads…'],
  },
  { area: 'home', name: 'notifications', by: 'host', at: '/Dashboard', press: ['Notifications'] },
  {
    area: 'sessions',
    name: 'plan',
    by: 'host',
    at: '/Dashboard?tab=new-session',
  },
  { area: 'sessions', name: 'plan-meeting', by: 'host', at: '/Dashboard?tab=new-session&type=meeting' },
  { area: 'sessions', name: 'plan-webinar', by: 'host', at: '/Dashboard?tab=new-session&type=webinar' },
  {
    area: 'sessions',
    name: 'manage-webinar',
    by: 'host',
    // The same webinar without a section in the address, which shows what the hub opens with.
    at: async (find) =>
      `/Dashboard?tab=schedule&manage=${await find.sessionId('Scaling support without burnout')}`,
  },
  managed('registrants'),
  managed('registrants', 'add-registrant', ['Add registrant']),
  managed('registrants', 'join-link', ['Copy join link']),
  managed('registrants', 'message', ['Message']),
  managed('analytics'),
  managed('emails'),
  managed('landing'),
  managed('followups'),
  managed('followups', 'new-follow-up', ['New Campaign']),
  managed('share'),
  managed('settings'),
  campaigns('new', ['Create Campaign']),
  campaigns('templates', ['Templates']),
  campaigns('edit', ['Edit']),
  campaigns('share', ['Share']),
  campaigns('attribution', ['Attribution']),
  campaigns('delete', ['Delete']),
  { area: 'sessions', name: 'history', by: 'host', at: '/Dashboard?tab=meeting-history' },
  { area: 'rooms', name: 'new-room', by: 'host', at: '/Dashboard?tab=rooms', press: ['Create Room'] },
  { area: 'rooms', name: 'room-editor', by: 'host', at: '/Dashboard?tab=rooms', press: ['Edit Board Room'] },
  {
    area: 'monetize',
    name: 'new-product',
    by: 'host',
    at: '/Dashboard?tab=products',
    press: ['Add Product'],
  },
  { area: 'monetize', name: 'order', by: 'host', at: '/Dashboard?tab=orders', press: ['#{number}'] },
  {
    area: 'monetize',
    name: 'refund',
    by: 'host',
    at: '/Dashboard?tab=orders',
    press: ['#1011 {name}', 'Refund'],
  },
  { area: 'monetize', name: 'lead', by: 'host', at: '/Dashboard?tab=leads', press: ['{name}@{host}'] },
  {
    area: 'contracts',
    name: 'new-contract',
    by: 'host',
    at: '/Dashboard?tab=signed-contracts',
    press: ['New contract'],
  },
  {
    area: 'elements',
    name: 'new-element',
    by: 'host',
    at: '/Dashboard?tab=elements',
    press: ['Choose a type'],
  },
  {
    area: 'settings',
    name: 'invite-member',
    by: 'host',
    at: '/Dashboard?tab=team-users',
    press: ['Invite User'],
  },
  { area: 'settings', name: 'roles', by: 'host', at: '/Dashboard?tab=roles' },
]
