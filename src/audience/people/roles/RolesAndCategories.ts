import {
  Briefcase,
  Crown,
  GraduationCap,
  Heart,
  Newspaper,
  Star,
  Tag,
  Users,
  type LucideIcon,
} from 'lucide-react'
import { hasRolePermission, permissionRoleLabel, type PermissionRole } from '@protocol/roles'
import { text } from '@/lib/language/translate'
import { createLive, type Live } from '@/lib/live/Live'

export interface MeetingRoleDefinition {
  id: string
  name: string
  color: string
  /** A missing key counts as false. */
  permissions: Readonly<Record<string, boolean>>
  /** Built in: it can be neither changed nor deleted. */
  isSystem?: boolean
}

/** A colored label for people. It changes nothing about what they may do. */
export interface ParticipantCategory {
  id: string
  name: string
  color: string
  icon: string
}

/** The editor's check boxes; `right` is the action of the studio's permission table that each stands for. */
export const PERMISSION_GROUPS: readonly {
  title: string
  permissions: Record<'key' | 'label' | 'right', string>[]
}[] = [
  {
    title: text('Taking part'),
    permissions: [
      { key: 'canUseCameraAndMic', label: text('Use camera and microphone'), right: 'audioVideo' },
      { key: 'canShareScreen', label: text('Share screen'), right: 'screenShare' },
      { key: 'canChat', label: text('Chat'), right: 'chat' },
      { key: 'canReact', label: text('React'), right: 'reactions' },
    ],
  },
  {
    title: text('Running the room'),
    permissions: [
      { key: 'canManageParticipants', label: text('Manage participants'), right: 'manageParticipants' },
      { key: 'canModerate', label: text('Moderate'), right: 'moderate' },
      { key: 'canRecord', label: text('Record'), right: 'record' },
      { key: 'canAssignRoles', label: text('Assign roles'), right: 'assignRoles' },
    ],
  },
]

export const PERMISSIONS = PERMISSION_GROUPS.flatMap(({ permissions }) => permissions)

const ROLE_COLORS: Record<PermissionRole, string> = {
  owner: '#f59e0b',
  admin: '#8b5cf6',
  presenter: '#00c853',
  attendee: '#3b82f6',
  viewer: '#6b7280',
}

const BUILT_IN_ROLES = Object.entries(ROLE_COLORS).map(([id, color]): MeetingRoleDefinition => ({
  id,
  name: permissionRoleLabel(id),
  color,
  permissions: Object.fromEntries(
    PERMISSIONS.map(({ key, right }) => [key, hasRolePermission(id, 'studio', right)]),
  ),
  isSystem: true,
}))

const BUILT_IN_CATEGORIES: readonly ParticipantCategory[] = [
  { id: 'vip', name: text('VIP'), color: '#f59e0b', icon: 'Crown' },
  { id: 'team', name: text('Team'), color: '#3b82f6', icon: 'Users' },
  { id: 'press', name: text('Press'), color: '#ec4899', icon: 'Newspaper' },
]

/** Stands for a category that another host made on their own page. */
export const UNKNOWN_CATEGORY: ParticipantCategory = {
  id: '',
  name: text('Category'),
  color: '#94a3b8',
  icon: 'Tag',
}

export const CATEGORY_ICONS: Readonly<Record<string, LucideIcon>> = {
  Crown,
  Star,
  Users,
  Briefcase,
  Newspaper,
  GraduationCap,
  Heart,
  Tag,
}

/** A list that a host adds to and edits. */
export class EditableList<Entry extends { id: string; isSystem?: boolean }> implements Live<
  readonly Entry[]
> {
  readonly #entries = createLive<readonly Entry[]>([])
  readonly #idPrefix: string
  readonly get = this.#entries.get
  readonly subscribe = this.#entries.subscribe

  constructor(idPrefix: string, builtIn: readonly Entry[]) {
    this.#idPrefix = idPrefix
    this.#entries.set(builtIn)
  }

  /** Replaces the entry of that id; one with an empty id is added. */
  save(entry: Entry): void {
    this.#entries.update((all) =>
      entry.id
        ? all.map((one) => (one.id === entry.id && !one.isSystem ? entry : one))
        : [...all, { ...entry, id: `${this.#idPrefix}${Date.now()}` }],
    )
  }

  delete(id: string): void {
    this.#entries.update((all) => all.filter((one) => one.id !== id || one.isSystem))
  }
}

/** The roles and categories of a host's page. They are neither stored nor sent. */
export class RolesAndCategories {
  readonly roles = new EditableList('custom-', BUILT_IN_ROLES)
  readonly categories = new EditableList('cat-', BUILT_IN_CATEGORIES)
}
