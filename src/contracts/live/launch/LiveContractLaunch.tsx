/*
 * Loads a contract template and lets the host choose a role, an expiry and notifications before
 * launching it in the session. Until the template is there, a bare card stands in; then a form
 * takes over whose choices live in one `wishes` state. Each render builds the request from those
 * wishes, and a launch is offered only with a role chosen and an open expiry. Sending goes through
 * a keyed call that reports when it is busy, turns refusal codes into sentences and hands the
 * receipt on together with its request and template.
 */
import { useQuery } from '@tanstack/react-query'
import { ShieldCheck } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { isContractLinkOpen } from '@protocol/contracts/expiry'
import type { LiveLaunchReceipt, LiveLaunchRequest } from '@protocol/contracts/live'
import type { SavedContractTemplate } from '@protocol/contracts/records'
import { useAction } from '@/components/actions/useAction'
import { useSendOnce } from '@/components/actions/useSendOnce'
import { ConfirmAddressBanner } from '@/components/chrome/ConfirmAddressBanner'
import { Button } from '@/components/ui/Button'
import { Checkbox } from '@/components/ui/Checkbox'
import { ErrorText } from '@/components/ui/ErrorText'
import { Field } from '@/components/ui/Field'
import { ASKED_ONCE } from '@/lib/api/askedOnce'
import { text, useTranslation } from '@/lib/language/translate'
import { serverNow } from '@/lib/time/serverNow'
import { NativeSelect } from '../../controls/NativeSelect'
import type { ContractManagerApi } from '../../core/api/createContractManagerApi'
import { contractErrorCode } from '../../core/client/errors'
import { ContractLinkExpiryPicker } from '../../pickers/ContractLinkExpiryPicker'
import { expiryOfNewCopy } from '../../pickers/expiryTimes'
import { HostTeamRolePicker } from '../../pickers/HostTeamRolePicker'
import type { LiveContractsClient } from '../client/createLiveContractsClient'

/** A launch that the server has confirmed. */
export interface LiveLaunch {
  /**
   * What the server answered to the launch.
   */
  receipt: LiveLaunchReceipt
  /**
   * The request exactly as it was sent, with the role and expiry that the host chose.
   */
  request: LiveLaunchRequest
  template: SavedContractTemplate
}

export interface LiveContractLaunchProps {
  templateId: string
  /**
   * Narrowed to the one method used here, as is `liveApi`, so a caller or a test can pass a small
   * object.
   */
  adapters: Pick<ContractManagerApi, 'getTemplate'>
  liveApi: Pick<LiveContractsClient, 'launch'>
  onClose: () => void
  onSent: (launch: LiveLaunch) => void
  /**
   * Called with true before a request and with false after it, whether it succeeded or failed.
   */
  onBusy: (isBusy: boolean) => void
  /** Something was chosen that closing would lose. */
  onChanged: () => void
}

const WEEK_MS = 7 * 24 * 3_600_000

const FAILED = text("Couldn't launch this contract. Check your connection and try again.")
const ACCESS_CHANGED = text(
  'Your room or workspace access changed. Rejoin the studio and check your contract permissions.',
)
/**
 * Looked up by error code in `useLaunch`. A code without an entry, or an error that is no answer
 * at all, falls back to `FAILED`, so a new refusal needs an entry here to be explained.
 */
const REFUSALS = new Map([
  ['too_many_live_recipients', text('A live contract can be sent to up to 50 participants at once.')],
  [
    'no_live_recipients',
    text(
      'Invite a participant into the studio, then launch your contract. To people who only watch, send it by email, under Monetize → Contracts in your dashboard.',
    ),
  ],
  ['recipient_resolution_failed', ACCESS_CHANGED],
  ['not_authorized', ACCESS_CHANGED],
  // The client gives every other 403 this code.
  ['live_recipient_not_authorized', ACCESS_CHANGED],
  [
    'sender_address_unproved',
    text('Contracts go out in the name of your email address. Confirm it above, and launch again.'),
  ],
  ['team_role_unassigned', text('Choose a different team member for each host team role.')],
  ['template_revision_changed', text('This template was changed meanwhile. Go back and send it again.')],
  ['template_not_found', text('This template or draft no longer exists. Contracts sent from it are kept.')],
  ['invalid_expiry', text('Choose a link expiry in the future.')],
])

/**
 * The order of the checks matters: a template with both host and team recipients gets the host's
 * sentence, because the host has something to sign there.
 */
function explain({ recipients }: SavedContractTemplate): string {
  if (recipients.some(({ kind }) => kind === 'host'))
    return text(
      'Everyone gets their own copy to sign, and you sign once for all of them. Late arrivals join in automatically.',
    )
  return recipients.some(({ kind }) => kind === 'team')
    ? text(
        'Everyone gets their own copy to sign, with your host team signing too. Late arrivals join in automatically.',
      )
    : text(
        'Everyone gets their own copy to sign. Only they sign, so there is nothing for you to sign. Late arrivals join in automatically.',
      )
}

const signerRolesOf = ({ recipients }: SavedContractTemplate) =>
  recipients.filter(({ kind }) => kind === 'signer')

/** The roles that nobody is asked to sign: everybody in a session signs the same one. */
const rolesLeftOut = (template: SavedContractTemplate, roleId: string): string =>
  signerRolesOf(template)
    .filter((role) => role.roleId !== roleId)
    .map((role) => role.name || role.roleId)
    .join(', ')

function firstWishes(template: SavedContractTemplate) {
  // Two names are enough to tell one signer role from several. One role is chosen at once; with
  // none, or with two such as Tenant and Guarantor, `roleId` stays empty and the host must pick.
  const [role, other] = signerRolesOf(template)
  // Counted from `serverNow`, not from the device's own clock.
  const inAWeek = new Date(serverNow() + WEEK_MS).toISOString()
  const expiresAt = expiryOfNewCopy(template, inAWeek)
  // Starts empty and fills only through the team role picker; while it is empty, the request
  // carries no `teamAssignments`.
  const teamAssignments: Record<string, string | null> = {}
  return { roleId: role && !other ? role.roleId : '', expiresAt, notifyHost: true, teamAssignments }
}

interface LaunchCardProps {
  /**
   * Absent while the template loads or when loading failed; the card then shows a placeholder
   * title and leaves out the explanation.
   */
  template?: SavedContractTemplate
  /**
   * Text that is ready to show; an empty string shows no alert.
   */
  error: string
  isLaunching?: boolean
  onClose: () => void
  /** Absent while the contract cannot be launched. */
  onLaunch?: () => void
  children?: ReactNode
}

/**
 * Serves both the loading state and the form, so the frame and the buttons stay alike. The form
 * passes its fields as `children`. During a launch both buttons are disabled, so the host cannot
 * go back before the answer is known.
 */
function LaunchCard({ template, error, isLaunching, onClose, onLaunch, children }: LaunchCardProps) {
  const t = useTranslation()
  return (
    <section
      aria-label={t('Live contract signers')}
      aria-busy={isLaunching}
      className="hv-live-launch mx-auto grid w-full max-w-xl grid-cols-1 gap-5 py-2 text-sm"
    >
      <header className="flex items-center gap-4">
        <span
          aria-hidden
          className="grid size-12 shrink-0 place-items-center rounded-2xl bg-primary text-2xl text-primary-foreground"
        >
          ✦
        </span>
        <div className="min-w-0">
          <p className="text-xs font-semibold tracking-wide text-muted-foreground uppercase">
            {t('Sign together')}
          </p>
          <h3 className="text-xl font-semibold tracking-tight wrap-anywhere">
            {template?.name ?? t('Loading contract…')}
          </h3>
        </div>
      </header>
      {template && (
        <div className="grid gap-2 rounded-xl border bg-muted/50 p-4">
          <p>{t(explain(template))}</p>
          <p className="flex items-center gap-1.5 text-xs text-muted-foreground">
            <ShieldCheck aria-hidden className="size-4 shrink-0 text-success" />
            {t('Existing signed copies are always kept safe.')}
          </p>
          <p className="text-xs text-muted-foreground">
            {t(
              'The audience of a webinar or live stream neither sees the contract nor gets a copy: send it to them by email, under Monetize → Contracts in your dashboard.',
            )}
          </p>
        </div>
      )}
      {children}
      {error && <ErrorText role="alert">{error}</ErrorText>}
      <footer className="flex justify-end gap-2">
        <Button variant="ghost" disabled={isLaunching} onClick={onClose}>
          {t('Back')}
        </Button>
        <Button disabled={!onLaunch || isLaunching} onClick={onLaunch}>
          {isLaunching ? t('Launching…') : t('Launch in session')}
        </Button>
      </footer>
    </section>
  )
}

/** Sends a launch; a second press after a lost answer makes no second copies. */
function useLaunch({ liveApi, onSent, onBusy }: LiveContractLaunchProps, template: SavedContractTemplate) {
  // An unchanged request sent again after a failure carries the same key, by which the server can
  // recognise it; a changed one gets a new key. The key arrives under its header name and is
  // passed to the client as `requestKey`.
  const launchOnce = useSendOnce(
    'launch',
    (request: LiveLaunchRequest, headers) =>
      liveApi.launch(request, { requestKey: headers['Idempotency-Key'] }),
    () => {},
  )
  async function launch(request: LiveLaunchRequest) {
    // Set before the request starts, and released in `finally`, so that a refusal does not leave
    // the parent busy.
    onBusy(true)
    try {
      // Request and template are those of this call, so `onSent` receives what was really
      // launched, even if the form has rendered again since.
      return { receipt: await launchOnce(request), request, template }
    } catch (cause) {
      // The original error stays attached as `cause`, while its message becomes the sentence for
      // the host.
      throw new Error(REFUSALS.get(contractErrorCode(cause)) ?? FAILED, { cause })
    } finally {
      onBusy(false)
    }
  }
  // The error comes back to the form, which shows it in the card above the buttons.
  return useAction(launch, { showsErrorInPlace: true, onDone: onSent })
}

function LaunchForm({ template, ...props }: LiveContractLaunchProps & { template: SavedContractTemplate }) {
  const t = useTranslation()
  // The first wishes are worked out once, on mount. If the same template is read again, the host's
  // choices stay as they are.
  const [wishes, setWishes] = useState(() => firstWishes(template))
  // Every field changes its wish through here, so the parent hears of each choice. The defaults
  // set on mount do not count as a change.
  const change = (changes: Partial<typeof wishes>) => {
    setWishes({ ...wishes, ...changes })
    props.onChanged()
  }
  const { roleId, expiresAt, notifyHost, teamAssignments } = wishes
  const { run, isBusy: isLaunching, error } = useLaunch(props, template)
  // Built anew on each render, but equal in content while the wishes and the template stay the
  // same, which is what lets a repeat keep its key. Spreading `false` adds no property, so empty
  // assignments leave no trace.
  const request = {
    templateId: template.templateId,
    templateRevision: template.templateRevision,
    roleId,
    expiresAt,
    sendOptions: { notifyHost },
    ...(Object.keys(teamAssignments).length > 0 && { teamAssignments }),
  }
  // Empty while no role is chosen, and also when the chosen role is the only signer; the notice is
  // hidden in both cases. With Tenant chosen out of Tenant and Guarantor, it is "Guarantor".
  const leftOut = roleId && rolesLeftOut(template, roleId)
  // Without a handler the card disables its button. The expiry is judged when the form renders,
  // not when the button is pressed, so the server may still answer `invalid_expiry` if the form
  // has stood open for long.
  const onLaunch = roleId && isContractLinkOpen(expiresAt) ? () => void run(request) : undefined

  return (
    <LaunchCard {...{ template, error, isLaunching, onLaunch }} onClose={props.onClose}>
      {/* A live session hides the bars above its page, so this one is shown here. */}
      <div className="overflow-hidden rounded-xl empty:hidden">
        <ConfirmAddressBanner />
      </div>
      <fieldset disabled={isLaunching} className="grid min-w-0 gap-5">
        <Field label={t('Participant role')}>
          {(attributes) => (
            <NativeSelect
              {...attributes}
              value={roleId}
              onChange={(event) => change({ roleId: event.target.value })}
            >
              <option value="">{t('Choose a role')}</option>
              {signerRolesOf(template).map((role) => (
                <option key={role.roleId} value={role.roleId}>
                  {role.name || role.roleId}
                </option>
              ))}
            </NativeSelect>
          )}
        </Field>
        {leftOut && (
          <p role="status" className="rounded-xl border border-warning/50 px-4 py-3">
            {t(
              'Nobody is asked to sign as {roles}: the copies have no fields for them. To have several roles sign one copy, send the contract by email, under Monetize → Contracts in your dashboard.',
              { roles: leftOut },
            )}
          </p>
        )}
        <HostTeamRolePicker
          roles={template.recipients}
          value={teamAssignments}
          onChange={(next) => change({ teamAssignments: next })}
        />
        <ContractLinkExpiryPicker value={expiresAt} onChange={(next) => change({ expiresAt: next })} />
        <label className="flex items-center gap-3">
          <Checkbox checked={notifyHost} onCheckedChange={(isOn) => change({ notifyHost: isOn === true })} />
          {t('Email me for each signature or proposed change')}
        </label>
      </fieldset>
    </LaunchCard>
  )
}

/** The form with which a host gives everybody in the session a copy of a template. */
export function LiveContractLaunch(props: LiveContractLaunchProps) {
  const { templateId, adapters, onClose } = props
  const t = useTranslation()
  const { data: template, isError } = useQuery({
    ...ASKED_ONCE,
    queryKey: ['contract-template', templateId],
    // The query's signal lets the request be aborted when its result is no longer wanted.
    queryFn: ({ signal }) => adapters.getTemplate(templateId, { signal }),
  })
  // Template data comes before the error check, so a later failed read does not take the form
  // away. The key mounts a new form for another template; otherwise the wishes of the previous
  // one, such as its role, would be kept.
  if (template) return <LaunchForm key={templateId} {...props} template={template} />
  return <LaunchCard error={isError ? t(FAILED) : ''} onClose={onClose} />
}
