/*
 * Shows a workspace's account details with saving, logout and account deletion. The form's values
 * are read from `account` into one draft, which the organization and regional cards both edit. A
 * save sends the draft's changes through `onSave`, settles the draft, shows the mark on the button
 * and then a toast. The hand-off and deletion parts stand outside the form element because they
 * have forms of their own, and HTML allows no form inside another.
 */
import { Building2, LogOut, Scale, TriangleAlert } from 'lucide-react'
import { Suspense, useId, useState } from 'react'
import { recordOf, type AnyRecord } from '@protocol/fields'
import { useAction } from '@/components/actions/useAction'
import { LegalLinks } from '@/components/branding/LegalLinks'
import { useDraft } from '@/components/forms/useDraft'
import { Button } from '@/components/ui/Button'
import { PageHeader } from '@/components/ui/PageHeader'
import { useBrandAppName } from '@/lib/branding/WhiteLabelBrandingProvider'
import { askToLeave } from '@/lib/guards/waysOut'
import { AccountLocaleProvider } from '@/lib/language/AccountLocaleProvider'
import { loadCatalog } from '@/lib/language/catalogs'
import { normalizeLocale } from '@/lib/language/interfaceLocale'
import { text, translateForLocale, useTranslation } from '@/lib/language/translate'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { signOutCurrentUser } from '@/lib/session/endSession'
import { leaveForSignIn } from '@/lib/session/leaveForSignIn'
import { INTERFACE_LOCALES_ENABLED } from '@/lib/settings/buildEnv'
import { toast } from '@/lib/toasts/toast'
import type { WorkspaceAccount } from '../../data/account'
import { SaveButton, SettingsCard, useSavedMark } from '../SettingsCard'
import { OrganizationCard, RegionalCard } from './accountCards'
import { getAccountFormValues, isValidPhone, toAccountChanges } from './accountForm'
import { HandoffEmailSettingsCard } from './HandoffEmailSettingsCard'

/**
 * Loaded when the dialog is first rendered, so its code is not part of what the settings screen
 * needs to open.
 */
const DeleteAccountDialog = lazyPage(() => import('./DeleteAccountDialog'))

export interface AccountSettingsProps {
  account: WorkspaceAccount
  /** Settles once `account` holds the changes. */
  onSave?: (changes: AnyRecord) => Promise<{ data?: WorkspaceAccount }>
  /** Somebody else's account is looked at. */
  readOnly?: boolean
  /**
   * This and the next flag count as false when left out, so a caller has to grant editing and the
   * hand-off card explicitly.
   */
  canEdit?: boolean
  canViewHandoffEmail?: boolean
}

/**
 * Words the toast in the language that was just saved, since the `t` of the running save still
 * belongs to the language before it. The catalog must be loaded before the text is translated.
 * With interface languages switched off, the toast is in English whatever the account has saved.
 */
async function confirmSaveIn(savedLocale: string | undefined) {
  const locale = INTERFACE_LOCALES_ENABLED ? normalizeLocale(savedLocale) : 'en'
  await loadCatalog(locale)
  toast.success(translateForLocale(text('Account details saved'), locale))
}

/**
 * The page is left for sign-in only if ending the session reports success; otherwise the user
 * stays where they are. The logout button wraps this in `askToLeave`, which gets it as a callback.
 */
async function signOut() {
  if (await signOutCurrentUser()) leaveForSignIn()
}

function PrivacyCards({ account, readOnly }: AccountSettingsProps) {
  const t = useTranslation()
  const brandName = useBrandAppName(recordOf(account))
  // The dialog is mounted only while this is true, so closing it also drops the password and the
  // word typed there. `Suspense` has no fallback: nothing shows while the dialog's code loads.
  const [isDeleting, setIsDeleting] = useState(false)
  return (
    <>
      <SettingsCard
        icon={Scale}
        title={t('Legal & Privacy')}
        description={t(
          '{brandName} uses AI features (meeting summaries, clip generation, and an AI assistant) that may process your meeting transcripts and prompts. See the Privacy Policy for details on what is processed and your choices.',
          { brandName },
        )}
      >
        <LegalLinks className="justify-start" />
      </SettingsCard>
      <SettingsCard
        icon={TriangleAlert}
        className="border-destructive/40 [&_h3_svg]:text-destructive"
        title={t('Danger Zone')}
        description={t(
          'Permanently delete your {brandName} account and your personal data. This action cannot be undone.',
          { brandName },
        )}
        action={
          <Button variant="destructive" disabled={readOnly} onClick={() => setIsDeleting(true)}>
            {t('Delete Account')}
          </Button>
        }
      />
      <Suspense>
        {isDeleting && <DeleteAccountDialog brandName={brandName} onClose={() => setIsDeleting(false)} />}
      </Suspense>
    </>
  )
}

function AccountSettingsForm(props: AccountSettingsProps) {
  const { account, onSave, readOnly = false, canEdit = false, canViewHandoffEmail = false } = props
  const t = useTranslation()
  const formId = useId()
  // Computed from `account` on each render, so it follows the account once a save has reached it.
  // The regional card needs it beside the draft to tell what is stored from what is merely chosen.
  const saved = getAccountFormValues(account)
  const draft = useDraft(saved)
  const [isSaved, showSaved] = useSavedMark()
  // Called without arguments, the action takes the draft as it stands when the save begins. The
  // draft is settled with those same `values`, the ones that were sent, and not with what may have
  // been typed meanwhile. The toast prefers the locale in the server's answer and falls back on
  // the one in the form. If `onSave` rejects, neither the settling nor the mark is reached.
  const save = useAction(
    async ({ changes, values } = draft) => {
      const answer = await onSave?.(toAccountChanges(changes, values))
      draft.settle(values)
      showSaved(true)
      await confirmSaveIn(answer?.data?.locale ?? values.locale)
    },
    { failed: t('Could not save account details') },
  )
  // Only a changed phone is checked. An untouched one is undefined in `changes`, which
  // `isValidPhone` treats as blank and valid, so an old saved number in an odd format does not
  // block a change of the company name.
  const canSave = canEdit && draft.isChanged && isValidPhone(draft.changes.phone)
  return (
    <div className="mx-auto flex w-full max-w-reading flex-col gap-6">
      <PageHeader
        icon={Building2}
        title={t('Account Settings')}
        subtitle={
          canEdit
            ? t("Manage your organization's basic information")
            : t("View your organization's basic information")
        }
      />
      <form
        id={formId}
        className="flex flex-col gap-6"
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and reload the page. The save
          // button stands outside the form and reaches it through `formId`, and the condition is
          // tested here again because a submit need not come from that button.
          event.preventDefault()
          if (canSave) void save.run()
        }}
      >
        <OrganizationCard
          {...{ draft, canEdit }}
          signInAddress={account.owner_email}
          note={canEdit || readOnly ? undefined : t('Only Owners can edit account details.')}
        />
        <RegionalCard {...{ draft, canEdit, saved }} />
      </form>
      {canViewHandoffEmail && <HandoffEmailSettingsCard />}
      <PrivacyCards {...props} />
      <div
        className={
          draft.isChanged
            ? 'sticky bottom-4 flex justify-between gap-2 rounded-xl border bg-card p-3 shadow-lg'
            : 'flex justify-between gap-2'
        }
      >
        <Button variant="outline" disabled={readOnly} onClick={() => void askToLeave(() => void signOut())}>
          <LogOut aria-hidden />
          {t('Logout')}
        </Button>
        {canEdit && (
          <SaveButton
            form={formId}
            isSaving={save.isBusy}
            isSaved={isSaved && !draft.isChanged}
            disabled={!canSave}
          >
            {t('Save Changes')}
          </SaveButton>
        )}
      </div>
    </div>
  )
}

/** A workspace's details and the way out of it, in the workspace's own language. */
export function AccountSettingsSection(props: AccountSettingsProps) {
  // The key gives each account a form of its own: when another account is shown, the form is
  // mounted anew and unsaved edits cannot pass from one workspace to the other. The locale
  // provider has to be outside the form, whose `useTranslation` reads from it.
  return (
    <AccountLocaleProvider accountLocale={props.account.locale}>
      <AccountSettingsForm key={props.account.id} {...props} />
    </AccountLocaleProvider>
  )
}
