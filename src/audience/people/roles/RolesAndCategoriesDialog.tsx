/*
 * Shows a host the roles and categories of their page in two tabs and lets them add, change or
 * delete their own. Both tabs hand a list to the same EntryEditor and differ in the blank entry,
 * the texts, the card and the extra fields. The lists arrive from outside and are edited in place,
 * so a saved entry shows up wherever else the same list is read. What is local here is whether a
 * role's permissions are unfolded.
 */
import { Check, ChevronDown, X } from 'lucide-react'
import { useState, type ReactNode } from 'react'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { Checkbox } from '@/components/ui/Checkbox'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/components/ui/Tabs'
import { TitledDialog } from '@/components/ui/TitledDialog'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { CategoryIcon } from './CategoryIcon'
import { EntryEditor } from './EntryEditor'
import {
  CATEGORY_ICONS,
  PERMISSION_GROUPS,
  PERMISSIONS,
  type MeetingRoleDefinition,
  type RolesAndCategories,
} from './RolesAndCategories'

/**
 * A role's card, with its permissions folded away at first. The unfolded list goes through all of
 * PERMISSIONS and not through the role's own keys, so a permission that the role doesn't mention
 * still appears, marked No.
 */
function RoleCard({ role, buttons }: { role: MeetingRoleDefinition; buttons: ReactNode }) {
  const t = useTranslation()
  // Each card has its own state, so several roles can be open side by side for comparison.
  const [isOpen, setIsOpen] = useState(false)
  // Built-in names are texts of the program and get translated; a name that a host typed is shown
  // as typed.
  const name = role.isSystem ? t(role.name) : role.name
  return (
    <>
      <div className="flex items-center gap-1">
        <span
          aria-hidden
          className="mr-2 size-3 shrink-0 rounded-full"
          style={{ backgroundColor: role.color }}
        />
        <span className="mr-auto truncate text-sm font-medium">{name}</span>
        {role.isSystem && <Badge variant="outline">{t('System')}</Badge>}
        {buttons}
        <Button
          variant="ghost"
          size="icon"
          aria-label={t('Permissions of {name}', { name })}
          aria-expanded={isOpen}
          onClick={() => setIsOpen(!isOpen)}
        >
          <ChevronDown aria-hidden className={cn('transition-transform', isOpen && 'rotate-180')} />
        </Button>
      </div>
      {isOpen && (
        <ul className="grid grid-cols-2 gap-x-3 gap-y-1.5 py-2 text-xs">
          {PERMISSIONS.map(({ key, label }) => (
            <li key={key} className={cn('flex gap-1.5', !role.permissions[key] && 'text-muted-foreground')}>
              {role.permissions[key] ? (
                <Check role="img" aria-label={t('Yes')} className="size-4 shrink-0 text-success" />
              ) : (
                <X role="img" aria-label={t('No')} className="size-4 shrink-0" />
              )}
              {t(label)}
            </li>
          ))}
        </ul>
      )}
    </>
  )
}

/**
 * The roles list with a check box per permission. The editor merges changes one level deep, so a
 * box has to pass the whole permissions object and not just its own key. With { canChat: true },
 * ticking canReact passes { canChat: true, canReact: true }. Unticking canChat afterwards stores
 * false instead of removing the key, which reads the same as a missing one.
 */
function RolesTab({ roles }: Pick<RolesAndCategories, 'roles'>) {
  const t = useTranslation()
  // The empty id in blank makes the list add the entry under an id of its own when it is saved.
  // With no permissions set, the boxes of a new role start unticked. A box may report something
  // other than true or false, and the comparison with true stores that as false.
  return (
    <EntryEditor
      list={roles}
      blank={{ id: '', name: '', color: '#6a1fbf', permissions: {} }}
      words={{
        add: t('Add Custom Role'),
        new: t('New Role'),
        edit: t('Edit Role'),
        create: t('Create Role'),
        name: t('Role name'),
      }}
      renderCard={(role, buttons) => <RoleCard role={role} buttons={buttons} />}
      renderFields={({ permissions: granted }, change) =>
        PERMISSION_GROUPS.map(({ title, permissions }) => (
          <fieldset key={title} className="grid grid-cols-2 gap-3">
            <legend className="mb-2 text-xs font-medium text-muted-foreground">{t(title)}</legend>
            {permissions.map(({ key, label }) => (
              <label key={key} className="flex items-center gap-2 text-sm">
                <Checkbox
                  checked={granted[key] ?? false}
                  onCheckedChange={(isOn) => change({ permissions: { ...granted, [key]: isOn === true } })}
                />
                {t(label)}
              </label>
            ))}
          </fieldset>
        ))
      }
    />
  )
}

/**
 * The categories list with a row of icon buttons. An icon is stored as its key in CATEGORY_ICONS,
 * for example 'Crown', and CategoryIcon looks the component up again from that key. A new icon
 * therefore has to be added to that table to be offered here, and renaming a key makes categories
 * that hold the old one fall back to the tag icon.
 */
function CategoriesTab({ categories }: Pick<RolesAndCategories, 'categories'>) {
  const t = useTranslation()
  // The icon buttons sit inside the editor's form. Their type="button" matters, because a plain
  // button would submit the form and save the draft on the first choice of an icon.
  return (
    <EntryEditor
      list={categories}
      blank={{ id: '', name: '', color: '#f59e0b', icon: 'Crown' }}
      words={{
        add: t('Add Category'),
        new: t('New Category'),
        edit: t('Edit Category'),
        create: t('Create Category'),
        name: t('Category name'),
      }}
      renderCard={(category, buttons) => (
        <div className="flex items-center gap-1">
          <CategoryIcon category={category} className="mr-2 size-8" />
          <span className="mr-auto truncate text-sm font-medium">{t(category.name)}</span>
          {buttons}
        </div>
      )}
      renderFields={(draft, change) => (
        <fieldset className="flex flex-wrap gap-1.5">
          <legend className="mb-2 text-xs font-medium text-muted-foreground">{t('Icon')}</legend>
          {Object.entries(CATEGORY_ICONS).map(([icon, Icon]) => (
            <Button
              key={icon}
              type="button"
              size="icon"
              variant={icon === draft.icon ? 'default' : 'outline'}
              aria-label={icon}
              aria-pressed={icon === draft.icon}
              onClick={() => change({ icon })}
            >
              <Icon aria-hidden />
            </Button>
          ))}
        </fieldset>
      )}
    />
  )
}

/**
 * The caller owns labels, so saved entries outlast the closing of the dialog.
 */
interface RolesAndCategoriesDialogProps {
  isOpen: boolean
  onClose: () => void
  labels: RolesAndCategories
}

/** Where a host looks up what each role may do, and keeps the categories that people can be given. */
export function RolesAndCategoriesDialog({ isOpen, onClose, labels }: RolesAndCategoriesDialogProps) {
  const t = useTranslation()
  // The tabs keep their own selection and begin with the roles.
  return (
    <TitledDialog isOpen={isOpen} title={t('Roles & Categories')} onClose={onClose}>
      <Tabs defaultValue="roles">
        <TabsList>
          <TabsTrigger value="roles">{t('Roles & Permissions')}</TabsTrigger>
          <TabsTrigger value="categories">{t('Categories')}</TabsTrigger>
        </TabsList>
        <TabsContent value="roles">
          <p className="mb-3 text-sm text-muted-foreground">
            {t(
              'What people may do follows the system roles. In a meeting, attendees can also share their screen while “Guest screen sharing” is on. Roles that you add are notes for yourself: they give nobody rights.',
            )}
          </p>
          <RolesTab roles={labels.roles} />
        </TabsContent>
        <TabsContent value="categories">
          <p className="mb-3 text-sm text-muted-foreground">
            {t(
              "Categories help you organize participants (e.g., VIPs, team members). They don't affect permissions.",
            )}
          </p>
          <CategoriesTab categories={labels.categories} />
        </TabsContent>
      </Tabs>
    </TitledDialog>
  )
}
