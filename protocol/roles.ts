/** The five permission roles; whatever an invite, a record or a room calls a person maps onto one of them. */
const PERMISSION_ROLES = {
  OWNER: 'owner',
  ADMIN: 'admin',
  PRESENTER: 'presenter',
  ATTENDEE: 'attendee',
  VIEWER: 'viewer',
} as const

export type PermissionRole = (typeof PERMISSION_ROLES)[keyof typeof PERMISSION_ROLES]

const ROLE_ALIASES = new Map<string, PermissionRole>([
  ['owner', 'owner'],
  ['host', 'owner'],
  ['admin', 'admin'],
  ['moderator', 'admin'],
  ['co-host', 'admin'],
  ['cohost', 'admin'],
  ['editor', 'admin'],
  ['presenter', 'presenter'],
  ['speaker', 'presenter'],
  ['panelist', 'presenter'],
  ['attendee', 'attendee'],
  ['participant', 'attendee'],
  ['user', 'attendee'],
  ['viewer', 'viewer'],
  ['audience', 'viewer'],
])

const ROLE_LABELS: Record<PermissionRole, string> = {
  owner: 'Owner',
  admin: 'Admin',
  presenter: 'Presenter',
  attendee: 'Attendee',
  viewer: 'Viewer',
}

const WEBINAR_LIKE_SESSION_TYPES = new Set([
  'webinar',
  'livestream',
  'live_stream',
  'stream',
  'event',
  'auction',
])

const OWNER: readonly PermissionRole[] = ['owner']
const MANAGERS: readonly PermissionRole[] = ['owner', 'admin']
const ON_STAGE: readonly PermissionRole[] = ['owner', 'admin', 'presenter']
const IN_CALL: readonly PermissionRole[] = ['owner', 'admin', 'presenter', 'attendee']
const EVERYONE: readonly PermissionRole[] = ['owner', 'admin', 'presenter', 'attendee', 'viewer']

/** Which role may do what, by area and action. */
export const ROLE_PERMISSIONS: Readonly<Record<string, Readonly<Record<string, readonly PermissionRole[]>>>> =
  {
    account: {
      billing: OWNER,
      integrations: OWNER,
      analytics: OWNER,
      manageTeam: OWNER,
      manageBranding: MANAGERS,
    },
    rooms: { view: MANAGERS, create: MANAGERS, edit: MANAGERS, delete: OWNER, settings: MANAGERS },
    recordings: { view: MANAGERS, control: MANAGERS, delete: OWNER, download: MANAGERS },
    studio: {
      manageSession: MANAGERS,
      moderate: MANAGERS,
      manageElements: MANAGERS,
      manageParticipants: MANAGERS,
      assignRoles: OWNER,
      record: MANAGERS,
      screenShare: ON_STAGE,
      audioVideo: IN_CALL,
      chat: EVERYONE,
      reactions: EVERYONE,
      raiseHand: ['attendee'],
    },
    team: { view: OWNER, invite: OWNER, edit: OWNER, remove: OWNER },
    brand_kits: { view: MANAGERS, create: MANAGERS, edit: MANAGERS, delete: OWNER },
    templates: { view: MANAGERS, create: MANAGERS, edit: MANAGERS, delete: OWNER },
    elements: { view: MANAGERS, create: MANAGERS, edit: MANAGERS, delete: MANAGERS },
    integrations: { view: OWNER, manage: OWNER },
    billing: { view: OWNER, manage: OWNER },
    analytics: { view: OWNER, download: OWNER },
    settings: { view: MANAGERS, edit: MANAGERS },
  }

/** No role or type has a longer name; hosts store what they like in these fields, and lists read them again and again. */
const LONGEST_KEY = 100

const asKey = (value: unknown) =>
  typeof value === 'string' || typeof value === 'number'
    ? String(value).trim().slice(0, LONGEST_KEY).toLowerCase()
    : ''

/** A session type as it is compared: lower case, blanks and dashes as one "_". */
export const normalizeSessionTypeKey = (value: unknown) => asKey(value).replace(/[\s-]+/g, '_')

/** Whether people without a role of their own only watch. */
export const isWebinarLikeSessionType = (sessionType: unknown) =>
  WEBINAR_LIKE_SESSION_TYPES.has(normalizeSessionTypeKey(sessionType))

/** Maps any role name in use onto one of the five roles. */
export function normalizePermissionRole(
  role: unknown,
  { sessionType }: { sessionType?: unknown } = {},
): PermissionRole {
  const known = ROLE_ALIASES.get(asKey(role)) ?? 'attendee'
  return known === 'attendee' && isWebinarLikeSessionType(sessionType) ? 'viewer' : known
}

export const permissionRoleLabel = (role: unknown) => ROLE_LABELS[normalizePermissionRole(role)]

/** Owners and admins run the room. */
export const isManagerRole = (role: unknown) => MANAGERS.includes(normalizePermissionRole(role))

/** Whether the role may be on stage. */
export const canPresentRole = (role: unknown) => ON_STAGE.includes(normalizePermissionRole(role))

/** Unknown areas and actions are refused, the owner included. */
export function hasRolePermission(role: unknown, area: string, action: string): boolean {
  const actions = Object.hasOwn(ROLE_PERMISSIONS, area) ? ROLE_PERMISSIONS[area] : undefined
  const roles = actions && Object.hasOwn(actions, action) ? actions[action] : undefined
  return roles?.includes(normalizePermissionRole(role)) ?? false
}
