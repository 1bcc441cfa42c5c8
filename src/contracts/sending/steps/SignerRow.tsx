/*
 * Renders one signer of the list, either as a row with its actions or as inputs while that signer
 * is being edited. The row reads the recorded send from live state to decide what may still
 * change, and a shared copy adds controls for role and place. Edits are drafted in `editing` on
 * the form's state, while moves, role choices and removals pass a new `people` array to
 * `form.change`.
 */
import { ArrowDown, ArrowUp, Pencil, Trash2 } from 'lucide-react'
import type { SendItem, SendPerson } from '@protocol/contracts/sending'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { ErrorText } from '@/components/ui/ErrorText'
import { useUiLocale } from '@/lib/language/LocaleScope'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { NativeSelect } from '../../controls/NativeSelect'
import type { BatchSend } from '../state/BatchSend'
import { sendFailureText } from '../state/sendMessages'
import { addedPageRoleOf, placeInOrder, type SendFacts, signerRolesOf } from '../state/sendRules'
import { locksOf, outcomeOf } from '../state/sendState'
import { Contact, ContactInputs } from './stepParts'

const ICON_BUTTON = { type: 'button', variant: 'ghost', size: 'icon' } as const
/**
 * English ordinals fall into four plural categories: 1 and 21 are "one", 2 is "two", 3 is "few",
 * and 4, 11, 12 and 13 are "other". `ENDINGS` has no entry for "other", which is why its reader
 * falls back to "th".
 */
const ORDINALS = new Intl.PluralRules('en', { type: 'ordinal' })
const ENDINGS: Partial<Record<Intl.LDMLPluralRule, string>> = { one: 'st', two: 'nd', few: 'rd' }

interface SignerRowProps {
  form: BatchSend
  facts: SendFacts
  person: SendPerson
  index: number
}

/** What the recorded send has done for one signer. */
export function Outcome({ item }: { item: SendItem | undefined }) {
  // No item means that nothing is recorded for this signer, so nothing is drawn. A failure takes
  // the full width and a later flex order, which puts its text on a line below the name and the
  // buttons.
  const t = useTranslation()
  if (!item) return null
  if (item.ok) return <Badge variant="success">{t('Sent')}</Badge>
  return <ErrorText className="order-1 w-full text-xs">{t(sendFailureText(item.code))}</ErrorText>
}

function SharedRole({ form, facts, person, index }: SignerRowProps) {
  const { setup, template } = facts
  const t = useTranslation()
  const isEnglish = useUiLocale() === 'en'
  const state = useLive(form.state)
  const { people } = setup
  const { name } = person
  // Compares by object identity, so `person` must be the very object held in `setup.people`; a
  // copy would count as somebody else holding the role. A role held by another signer is disabled
  // in the list, and a clash marks the select invalid once the form was validated.
  const isHeld = (roleId: string) => people.some((other) => other !== person && other.roleId === roleId)
  // Removes the person first and then inserts into the shortened list, so `next` is the final
  // index. Moving A down in [A, B, C] calls it with 1: removal leaves [B, C], and the insert gives
  // [B, A, C]. The first row cannot move up and the last cannot move down, which keeps `next`
  // within the list.
  const moveTo = (next: number) =>
    form.change({ people: people.toSpliced(index, 1).toSpliced(next, 0, person) })
  const place = placeInOrder(facts, index)
  // A place of 2 gives "2nd" and 11 gives "11th" in English; every other interface language gets
  // "º" after the number.
  const ending = isEnglish ? (ENDINGS[ORDINALS.select(place)] ?? 'th') : 'º'
  return (
    <fieldset
      disabled={locksOf(state).isLocked}
      className="flex min-w-0 items-center gap-1 @max-2xl:order-1 @max-2xl:w-full"
    >
      {setup.sequential && (
        <Badge variant="secondary" className="mr-2">
          {t('Signs {position}', { position: `${place}${ending}` })}
        </Badge>
      )}
      <NativeSelect
        aria-label={t('Template role')}
        aria-invalid={state.wasValidated && (!person.roleId || isHeld(person.roleId))}
        className="w-48 grow"
        value={person.roleId}
        onChange={({ target }) =>
          form.change({ people: people.with(index, { ...person, roleId: target.value }) })
        }
      >
        <option value="">{t('Choose a role')}</option>
        {signerRolesOf(template).map((role) => (
          <option key={role.roleId} value={role.roleId} disabled={isHeld(role.roleId)}>
            {role.name}
          </option>
        ))}
        <option value={addedPageRoleOf(person)}>{t('Added signature page')}</option>
      </NativeSelect>
      <Button
        {...ICON_BUTTON}
        aria-label={t('Move {name} up', { name })}
        disabled={index === 0}
        onClick={() => moveTo(index - 1)}
      >
        <ArrowUp aria-hidden />
      </Button>
      <Button
        {...ICON_BUTTON}
        aria-label={t('Move {name} down', { name })}
        disabled={index === people.length - 1}
        onClick={() => moveTo(index + 1)}
      >
        <ArrowDown aria-hidden />
      </Button>
    </fieldset>
  )
}

/** One signer of the list. Somebody who has their copy can be neither changed nor removed. */
export function SignerRow(props: SignerRowProps) {
  const { form, person, index } = props
  const t = useTranslation()
  const state = useLive(form.state)
  const { editing, setup } = state
  const { id, name, email, binding } = person
  const outcome = outcomeOf(state, person)
  // `editing` is tested for any signer, not just this one, so an open edit disables the edit and
  // remove buttons of all the other rows and only one draft exists at a time. A failed outcome
  // does not fix the row, so that person can still be corrected.
  const isFixed = editing !== null || outcome?.ok === true
  // Somebody without a binding, or with an external one, can be edited here. For the others the
  // edit button stays disabled and a note under the row tells where the identity comes from.
  const isOwnEntry = !binding || binding.source === 'external'

  // Typing replaces only the draft in `editing`, together with the id that ties it to this row;
  // the list keeps the old name and address meanwhile. Cancel drops the draft and clears the error
  // with it.
  if (editing?.id === id)
    return (
      <li className="p-3">
        <ContactInputs
          labels={{ name: t('Signer full name'), email: t('Signer email'), submit: t('Save Signer') }}
          value={editing}
          onChange={(typed) => form.state.patch({ editing: { id, ...typed } })}
          onSubmit={() => form.saveSignerEdit()}
        >
          <Button
            type="button"
            variant="ghost"
            onClick={() => form.state.patch({ editing: null, error: null })}
          >
            {t('Cancel')}
          </Button>
        </ContactInputs>
      </li>
    )
  // Editing starts from a copy of the current name and address. Removal goes by `index`, so that
  // must be the person's position in the same `people` array, and it has its own lock, apart from
  // the one that disables the role controls.
  return (
    <li className="flex flex-wrap items-center gap-x-2 gap-y-1.5 py-2.5 pr-2 pl-3.5">
      <Contact name={name} email={email} />
      <Outcome item={outcome} />
      {setup.copyType === 'shared' && <SharedRole {...props} />}
      <div className="flex">
        <Button
          {...ICON_BUTTON}
          aria-label={t('Edit {name}', { name })}
          disabled={isFixed || !isOwnEntry}
          onClick={() => form.state.patch({ editing: { id, name, email } })}
        >
          <Pencil aria-hidden />
        </Button>
        <Button
          {...ICON_BUTTON}
          aria-label={t('Remove {name}', { name })}
          disabled={isFixed || locksOf(state).isRemovalLocked}
          onClick={() => form.change({ people: setup.people.toSpliced(index, 1) })}
        >
          <Trash2 aria-hidden />
        </Button>
      </div>
      {!isOwnEntry && (
        <p className="order-1 w-full text-xs text-muted-foreground">
          {binding.source === 'member'
            ? t('Account identity. Name and email come from the member record.')
            : t('Picked from the live room. To change the email, remove them and add them again.')}
        </p>
      )}
    </li>
  )
}
