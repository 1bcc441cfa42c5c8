/*
 * Offers inputs for collecting people by email address, with the collected entries shown below as
 * removable chips. The parent owns both the list and the text still being typed. Typing reports
 * through `onType`, while Enter or the button calls `onAdd`, where the parent checks the entry,
 * extends the list and clears the inputs. Removal is handled here by filtering the list by address
 * and passing on the rest.
 */
import { X } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { Field } from '@/components/ui/Field'
import { Input } from '@/components/ui/Input'
import { useTranslation } from '@/lib/language/translate'
import type { InviteeDraft } from '../form/addresses'
import type { Invitee } from '../form/meetingForm'
import { onEnter } from './inputs'

/**
 * The address identifies a person, both as React key and for removal, so it must occur once in the
 * list; a duplicate would be removed together with its twin. An entry without a name shows its
 * address in place of the name.
 */
function PeopleList({
  people,
  onRemove,
}: {
  people: readonly InviteeDraft[]
  onRemove: (email: string) => void
}) {
  const t = useTranslation()
  // Rendering nothing, rather than an empty list, keeps the surrounding flex column from adding a
  // gap below the field.
  if (people.length === 0) return null
  return (
    <ul className="flex flex-wrap gap-1.5">
      {people.map(({ email, name }) => (
        <li
          key={email}
          className="flex h-8 max-w-full items-center gap-1.5 rounded-full bg-foreground/7 pr-1 pl-3 text-sm"
        >
          <span className="truncate">
            {name || email} {name && <span className="text-muted-foreground">{email}</span>}
          </span>
          <button
            type="button"
            aria-label={t('Remove {value}', { value: email })}
            onClick={() => onRemove(email)}
            className="focus-ring relative grid size-6 shrink-0 place-items-center rounded-full text-muted-foreground after:absolute after:-inset-2 hover:bg-foreground/10 hover:text-foreground"
          >
            <X aria-hidden className="size-3.5" />
          </button>
        </li>
      ))}
    </ul>
  )
}

/**
 * `Entry` is what the list holds and `Typed` is what the inputs hold. They are separate because an
 * unfinished person has a different type from an accepted invitee, while for plain addresses both
 * are strings.
 */
interface ListFieldProps<Entry, Typed> {
  label: string
  help?: string
  /** The name of the address field in its form. */
  name: string
  error?: string
  list: readonly Entry[]
  /**
   * Called with the shortened list when an entry is removed; additions go through `onAdd` instead.
   */
  onListChange: (list: Entry[]) => void
  typed: Typed
  onType: (typed: Typed) => void
  /**
   * Must cope with blank input: the button is disabled while the address is blank, but Enter calls
   * this regardless.
   */
  onAdd: () => void
}

/**
 * Spread after the props from `Field`, so these values win if both set the same one.
 */
const ADDRESS_INPUT = { type: 'email', autoComplete: 'off', placeholder: 'name@example.com' }

/** Addresses that are added one by one, or several at once. */
export function AddressListField({
  label,
  help,
  name,
  error,
  list,
  onListChange,
  typed,
  onType,
  onAdd,
}: ListFieldProps<string, string>) {
  // `multiple` lets an email input hold several addresses separated by commas without the browser
  // finding it invalid. The text reaches the parent unsplit, so taking it apart is up to `onAdd`.
  // Plain addresses get an empty name to fit the chip list, which then shows the address alone.
  const t = useTranslation()
  return (
    <div className="flex flex-col gap-2">
      <Field label={label} help={help} error={error}>
        {(field) => (
          <div className="flex gap-2">
            <Input
              {...field}
              {...ADDRESS_INPUT}
              multiple
              name={name}
              value={typed}
              onChange={({ target }) => onType(target.value)}
              onKeyDown={onEnter(onAdd)}
            />
            <Button type="button" variant="outline" disabled={!typed.trim()} onClick={onAdd}>
              {t('Add')}
            </Button>
          </div>
        )}
      </Field>
      <PeopleList
        people={list.map((email) => ({ email, name: '' }))}
        onRemove={(email) => onListChange(list.filter((other) => other !== email))}
      />
    </div>
  )
}

/** The people who get a calendar invitation. */
export function InviteeField({
  label,
  help,
  name,
  error,
  list,
  onListChange,
  typed,
  onType,
  onAdd,
}: ListFieldProps<Invitee, InviteeDraft>) {
  // Address and name form one draft, so each input copies the draft before replacing its own part;
  // otherwise typing a name would lose the address. Enter adds the person from either input.
  const t = useTranslation()
  return (
    <div className="flex flex-col gap-2">
      <Field label={label} help={help} error={error}>
        {(field) => (
          <div className="grid grid-cols-[1fr_auto] gap-2 sm:grid-cols-[3fr_2fr_auto]">
            <Input
              {...field}
              {...ADDRESS_INPUT}
              name={name}
              className="max-sm:col-span-2"
              value={typed.email}
              onChange={({ target }) => onType({ ...typed, email: target.value })}
              onKeyDown={onEnter(onAdd)}
            />
            <Input
              aria-label={t('Name (optional)')}
              placeholder={t('Name (optional)')}
              autoComplete="off"
              value={typed.name}
              onChange={({ target }) => onType({ ...typed, name: target.value })}
              onKeyDown={onEnter(onAdd)}
            />
            <Button type="button" variant="outline" disabled={!typed.email.trim()} onClick={onAdd}>
              {t('Add')}
            </Button>
          </div>
        )}
      </Field>
      <PeopleList
        people={list}
        onRemove={(email) => onListChange(list.filter((other) => other.email !== email))}
      />
    </div>
  )
}
