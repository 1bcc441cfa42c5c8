/*
 * Shows everything about to be sent and, after an attempt, the outcome for each signer.
 * `ReviewStep` takes the setup and template from `facts`, and subscribes to the form's live state
 * for outcomes and for a block on sending. `Summary` turns the same setup into label and value
 * rows. Nothing here changes the form.
 */
import { isTime } from '@protocol/contracts/formats'
import type { SendPerson } from '@protocol/contracts/sending'
import { Alert } from '@/components/ui/Alert'
import { Badge } from '@/components/ui/Badge'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { formatContractExpiry } from '../../pickers/ContractLinkExpiryPicker'
import type { BatchSend } from '../state/BatchSend'
import {
  describeOrder,
  hostSideOf,
  NO_CONTACT,
  otherRolesOf,
  previewSubject,
  rolesLeftOut,
  type SendFacts,
} from '../state/sendRules'
import { outcomeOf } from '../state/sendState'
import { Outcome } from './SignerRow'
import { Contact, Section } from './stepParts'

interface ReviewStepProps {
  form: BatchSend
  facts: SendFacts
}

/**
 * An empty list gives an empty string, and both callers rely on that being falsy: `Summary` drops
 * the row, and `ReviewStep` hides its warning about roles left out.
 */
const names = (named: readonly { name: string }[]) => named.map(({ name }) => name).join(', ')

function Summary({ form, facts }: ReviewStepProps) {
  const t = useTranslation()
  const { setup } = facts
  // Each pair is a label and its value, and a falsy value removes the row below. A message of
  // spaces trims to an empty string, and `setup.redirect && setup.url` is false while the redirect
  // is off, so neither leaves a bare label. Labels also serve as React keys, so they must differ
  // from each other.
  const lines = [
    [t('Sender'), `${setup.fromName} · ${setup.fromEmail}`],
    [t('Subject'), previewSubject(facts, t('Signer'))],
    [t('Message'), setup.message.trim()],
    [t('Attachments'), names(setup.files)],
    [t('Further recipients'), names(setup.observers)],
    [t('Signs on your side'), names(hostSideOf(facts))],
    [t('Signing order'), t(describeOrder(facts))],
    [
      t('Link expiry'),
      isTime(setup.expiry) ? formatContractExpiry(setup.expiry, form.host.timeZone) : t('No expiry'),
    ],
    [t('After signing'), setup.redirect && setup.url],
  ] as const
  return (
    <dl className="divide-y rounded-xl border">
      {lines
        .filter(([, value]) => value)
        .map(([name, value]) => (
          <div key={name} className="grid gap-x-4 px-3.5 py-2.5 @lg:grid-cols-[10rem_1fr]">
            <dt className="text-muted-foreground">{name}</dt>
            <dd className="line-clamp-6 wrap-anywhere whitespace-pre-wrap">{value}</dd>
          </div>
        ))}
    </dl>
  )
}

/** The last step: all that will be sent, and what has become of it. */
export function ReviewStep(props: ReviewStepProps) {
  const { form, facts } = props
  const t = useTranslation()
  const state = useLive(form.state)
  const { setup, template } = facts
  const isShared = setup.copyType === 'shared'
  const count = setup.people.length
  // In a shared copy each person carries a role id of their own; in separate copies everybody
  // listed signs as `setup.roleId`. An id that matches no recipient of the template reads as an
  // added signature page.
  const roleOf = (person: SendPerson) =>
    template.recipients.find(({ roleId }) => roleId === (isShared ? person : setup).roleId)?.name ??
    t('Added signature page')
  const leftOut = names(rolesLeftOut(facts))
  // With three people this reads "One copy for 3 Signers" or "3 separate copies". The title below
  // uses "One copy" for a single person in either mode.
  const several = isShared
    ? t('One copy for {count} Signers', { count })
    : t('{count} separate copies', { count })
  // The warning about incomplete details gives way when `state.block` is set. In separate copies
  // the contacts for the other roles follow the people, one row per role because the same contact
  // is in every copy, and without an outcome of their own.
  return (
    <>
      {!form.canSend && !state.block && (
        <Alert severity="warning">
          {t('Complete all Signer details and email settings before sending.')}
        </Alert>
      )}
      {leftOut && (
        <Alert severity="warning">
          {t('Nobody is asked to sign as {roles}: the copy has no fields for them.', { roles: leftOut })}
        </Alert>
      )}
      <Section title={count === 1 ? t('One copy') : several}>
        <ol
          aria-label={t('Signers')}
          className="max-h-80 divide-y overflow-y-auto rounded-xl border *:flex *:flex-wrap *:items-center *:gap-x-2 *:gap-y-1 *:px-3.5 *:py-2.5"
        >
          {setup.people.map((person) => (
            <li key={person.id}>
              <Contact {...person} />
              <Outcome item={outcomeOf(state, person)} />
              <Badge variant="outline">{roleOf(person)}</Badge>
            </li>
          ))}
          {!isShared &&
            otherRolesOf(facts).map(({ roleId, name }) => (
              <li key={roleId}>
                <Contact {...(setup.shared[roleId] ?? NO_CONTACT)} />
                <Badge variant="outline">{t('{role}, in every copy', { role: name })}</Badge>
              </li>
            ))}
        </ol>
      </Section>
      <Section title={t('The invitation')}>
        <Summary {...props} />
      </Section>
    </>
  )
}
