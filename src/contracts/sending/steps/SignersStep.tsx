/*
 * Collects the people who sign, the roles they take and whether they sign in order. `SignersStep`
 * reads the setup from `facts` and lays out the signer rows, the entry for a new signer and the
 * settings that concern the whole send. Changes go to `form`, which holds the typed but not yet
 * added person too. The copy type decides the rest: a shared copy is checked for room, while
 * separate copies may ask for one contact per remaining role.
 */
import { Users } from 'lucide-react'
import { useState } from 'react'
import { CONTRACT_MAX_BATCH } from '@protocol/contracts/sending'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { SwitchRow } from '@/components/ui/SwitchRow'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { NativeSelectField } from '../../controls/labeledFields'
import { HostTeamRolePicker } from '../../pickers/HostTeamRolePicker'
import type { BatchSend } from '../state/BatchSend'
import * as rules from '../state/sendRules'
import { locksOf } from '../state/sendState'
import { PeoplePicker } from './PeoplePicker'
import { SignerRow } from './SignerRow'
import { ContactInputs, Section } from './stepParts'

interface StepProps {
  form: BatchSend
  facts: rules.SendFacts
}

function AddSigner({ form, facts, accountId }: StepProps & { accountId: string }) {
  const t = useTranslation()
  const { wasValidated } = useLive(form.state)
  // Kept in the component because it is no part of the send: the picker starts closed on each
  // mount, and `PeoplePicker` is mounted only while it is open.
  const [isPicking, setIsPicking] = useState(false)
  const { people, newPerson } = facts.setup
  // At the limit the note replaces the inputs and the picker alike, so neither way of adding
  // somebody is offered. Removing one signer brings both back.
  if (people.length >= CONTRACT_MAX_BATCH)
    return (
      <Alert severity="info">
        {t('One send holds up to {count} Signers.', { count: CONTRACT_MAX_BATCH })}
      </Alert>
    )
  // An untouched entry is no mistake once somebody is listed, so after validation its errors show
  // only if the list is empty or typing has begun. With two signers and empty inputs nothing is
  // flagged; with a name typed and no address, the address is. The duplicate message goes in as
  // `emailError`, which `ContactInputs` shows only for a well-formed address.
  return (
    <>
      <ContactInputs
        labels={{ name: t('Full name'), email: t('Email address'), submit: t('Add Signer') }}
        value={newPerson}
        showsErrors={wasValidated && (people.length === 0 || rules.isBegun(newPerson))}
        emailError={
          rules.isAmong(people, newPerson) && t('Another Signer has this address. Everyone needs their own.')
        }
        onChange={(typed) => form.change({ newPerson: { ...newPerson, ...typed } })}
        onSubmit={() => form.addTypedSigner()}
      />
      <Button
        type="button"
        variant="ghost"
        size="sm"
        className="-ml-3 self-start text-highlight"
        aria-expanded={isPicking}
        onClick={() => setIsPicking(!isPicking)}
      >
        <Users aria-hidden />
        {t('Add from a room or your team')}
      </Button>
      {isPicking && <PeoplePicker form={form} accountId={accountId} />}
    </>
  )
}

/** Separate copies of a template with several signer roles. */
function OtherRoles({ form, facts }: StepProps) {
  // Choosing the role of the listed signers changes which roles remain below. Contacts are stored
  // in `setup.shared` by role id, and each change spreads the existing record first, so filling in
  // one role leaves the others as they were. A role without a contact yet shows `NO_CONTACT`. No
  // `onSubmit` is given, so these rows have no button and each keystroke goes straight to the
  // form.
  const t = useTranslation()
  const { wasValidated } = useLive(form.state)
  const { setup, template } = facts
  return (
    <Section title={t('Other roles')} hint={t('The same person takes each other role in every copy.')}>
      <NativeSelectField
        label={t('The Signers above sign as')}
        value={setup.roleId}
        onChange={(roleId) => form.change({ roleId })}
      >
        {rules.signerRolesOf(template).map(({ roleId, name }) => (
          <option key={roleId} value={roleId}>
            {name}
          </option>
        ))}
      </NativeSelectField>
      {rules.otherRolesOf(facts).map(({ roleId, name: role }) => (
        <ContactInputs
          key={roleId}
          labels={{ name: t('{role}: full name', { role }), email: t('{role}: email', { role }) }}
          value={setup.shared[roleId] ?? rules.NO_CONTACT}
          showsErrors={wasValidated}
          onChange={(person) => form.change({ shared: { ...setup.shared, [roleId]: person } })}
        />
      ))}
    </Section>
  )
}

/** The second step: who signs, in which role and order. */
export function SignersStep(props: StepProps & { accountId: string }) {
  const { form, facts } = props
  const t = useTranslation()
  // Disables the fieldset with the settings at the bottom. The signer list stands outside it, and
  // its rows work out their own locks from the live state.
  const { isLocked } = locksOf(useLive(form.state))
  const { setup, template } = facts
  const isShared = setup.copyType === 'shared'
  // Rows are keyed by person id, so a row keeps its component when the order changes, while
  // `index` tells it where it now stands for moving and removing. The other roles appear only for
  // separate copies, and only if the template leaves roles besides the one the signers take. Team
  // members named by `busyMembersOf` are excluded from the role picker.
  return (
    <>
      <Section
        title={t('Who signs?')}
        hint={
          isShared
            ? t('Everyone signs the same document, each in a role of their own.')
            : t('Everyone gets a copy of their own and never sees the others.')
        }
      >
        {setup.people.length > 0 && (
          <ol aria-label={t('Signers')} className="divide-y rounded-xl border">
            {setup.people.map((person, index) => (
              <SignerRow key={person.id} form={form} facts={facts} person={person} index={index} />
            ))}
          </ol>
        )}
        {isShared && !rules.hasRoomForAll(facts) && (
          <Alert>
            {t(
              'One contract holds up to 20 signers, 100 pages and 200 fields. Remove a Signer, or send separate copies.',
            )}
          </Alert>
        )}
        <AddSigner {...props} />
      </Section>
      <fieldset disabled={isLocked} className="grid min-w-0 gap-8 border-t pt-6">
        {!isShared && rules.otherRolesOf(facts).length > 0 && <OtherRoles {...props} />}
        <HostTeamRolePicker
          allowNone
          roles={template.recipients}
          value={setup.teamAssignments}
          excludedUserIds={rules.busyMembersOf(facts)}
          onChange={(teamAssignments) => form.change({ teamAssignments })}
        />
        <SwitchRow
          label={t('Sign in order')}
          hint={t(rules.describeOrder(facts))}
          checked={setup.sequential}
          onChange={(sequential) => form.change({ sequential })}
        />
      </fieldset>
    </>
  )
}
