/*
 * Shows the profile card on which owners manage their saved signatures and initials. The section
 * decides from the session whether the card may appear, and the card creates a client tied to that
 * session's token and hands it to `useSavedSignatures`. The state from that hook feeds both lists,
 * the entry form and the error alert, whose buttons retry or refresh. While a request runs or a
 * change is pending, the lists and the form are disabled.
 */
import { Plus, Signature } from 'lucide-react'
import { useState } from 'react'
import {
  type ContractSignatureProfile,
  SAVED_SIGNATURE_KINDS,
  type SavedSignatureKind,
} from '@protocol/contracts/savedSignatures'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { SettingsCard } from '@/console/settings/SettingsCard'
import { text, useTranslation } from '@/lib/language/translate'
import { useAuth } from '@/lib/session/AuthProvider'
import { getAuthToken, isAuthSessionBlocked } from '@/lib/session/tokenStore'
import { getUserId, type User } from '@/lib/session/user'
import { createContractSignatureProfileClient } from '../core/api/createContractSignatureProfileClient'
import { SavedSignatureItem } from './SavedSignatureItem'
import { SignatureEntryForm } from './SignatureEntryForm'
import { type SavedSignatures, useSavedSignatures } from './useSavedSignatures'

/**
 * Kept as source sentences at module level and passed through `t` on render, so they follow the
 * language in use at that moment.
 */
const WORDS = {
  signature: { title: text('Saved signatures'), none: text('No saved signatures yet.') },
  initials: { title: text('Saved initials'), none: text('No saved initials yet.') },
}

interface ListProps {
  saved: SavedSignatures
  profile: ContractSignatureProfile
  kind: SavedSignatureKind
  disabled: boolean
}

/**
 * Lists the entries of one kind. Items receive the filtered `entries` rather than the whole
 * profile, together with the default that belongs to the kind, so initials are not mixed with
 * signatures.
 */
function List({ saved, profile, kind, disabled }: ListProps) {
  const t = useTranslation()
  const entries = profile.entries.filter((entry) => entry.kind === kind)
  return (
    <section className="grid gap-2">
      <h4 className="text-sm font-medium">{t(WORDS[kind].title)}</h4>
      {entries.length === 0 && <p className="text-sm text-muted-foreground">{t(WORDS[kind].none)}</p>}
      <div className="grid items-start gap-3 empty:hidden sm:grid-cols-2">
        {entries.map((entry) => (
          <SavedSignatureItem
            key={entry.id}
            entry={entry}
            entries={entries}
            defaultId={kind === 'signature' ? profile.defaultSignatureId : profile.defaultInitialsId}
            disabled={disabled}
            onChange={saved.change}
          />
        ))}
      </div>
    </section>
  )
}

function SignaturesCard({ token, userId }: { token: string; userId: string }) {
  const t = useTranslation()
  // The initializer of `useState` runs once per mount, so the client keeps its identity across
  // renders. It holds the token of that mount; a new token gets a new client through the `key` set
  // in `SavedSignaturesSection`.
  const [client] = useState(() => {
    // Compares the stored token with the one this card was made for, so after a sign-out or a
    // switch of account the client can tell that its session is over.
    const isCurrent = () => getAuthToken() === token && !isAuthSessionBlocked()
    return createContractSignatureProfileClient({ token, isCurrent })
  })
  const saved = useSavedSignatures(client, userId)
  const { profile, isBusy, isHidden, error, pending } = saved
  const [isAdding, setIsAdding] = useState(false)
  // Has to stay below the hooks, because React needs the same hooks to run in every render.
  if (isHidden) return null
  // A pending change blocks new ones even when nothing runs, since its outcome is unknown until it
  // is retried or given up by a refresh.
  const disabled = isBusy || pending !== null
  // Closes the form only when the promise yields true. After a failure it stays open with what was
  // entered, so the user need not type or draw it again.
  const closeWhenStored = (storing: Promise<boolean>) =>
    void storing.then((isStored) => isStored && setIsAdding(false))
  // Shown inside the error alert. Retry appears only while a change is pending; refresh is offered
  // in either case and gives that change up once the read succeeds.
  const recovery = (
    <div className="flex flex-col gap-2 sm:flex-row">
      {pending && (
        <Button variant="outline" size="sm" disabled={isBusy} onClick={() => closeWhenStored(saved.retry())}>
          {t('Retry action')}
        </Button>
      )}
      <Button variant="outline" size="sm" disabled={isBusy} onClick={() => void saved.refresh()}>
        {t('Refresh')}
      </Button>
    </div>
  )
  return (
    <SettingsCard
      icon={Signature}
      title={t('Signatures')}
      description={t(
        'Save typed, drawn or uploaded signatures and initials for your profile. Each list has its own default.',
      )}
      aria-busy={isBusy}
    >
      {!profile && !error && (
        <output className="text-sm text-muted-foreground">{t('Loading saved signatures...')}</output>
      )}
      {error && <Alert action={recovery}>{error}</Alert>}
      {profile &&
        SAVED_SIGNATURE_KINDS.map((kind) => (
          <List key={kind} saved={saved} profile={profile} kind={kind} disabled={disabled} />
        ))}
      {isAdding && (
        <SignatureEntryForm
          disabled={disabled}
          onSave={(entry) => closeWhenStored(saved.change('add', null, entry))}
          onCancel={() => setIsAdding(false)}
        />
      )}
      {profile && !isAdding && (
        <Button
          variant="outline"
          className="self-start"
          disabled={disabled}
          onClick={() => setIsAdding(true)}
        >
          <Plus aria-hidden />
          {t('Add signature or initials')}
        </Button>
      )}
    </SettingsCard>
  )
}

/** The profile's card for the signatures and initials that fill contracts. Only their signed-in owner sees it. */
export function SavedSignaturesSection({ user: shownUser }: { user: User }) {
  const { user, isAuthenticated, isLoadingAuth, authError } = useAuth()
  const userId = getUserId(user)
  // Read during render and not from React state, so a new token is noticed when something else,
  // such as `useAuth`, renders this component again.
  const token = getAuthToken()
  const isSignedIn =
    isAuthenticated && !isLoadingAuth && !authError && !isAuthSessionBlocked() && token !== ''
  // The pattern wants exactly 24 lowercase hex digits. It also keeps two equal but malformed ids,
  // such as two empty ones, from counting as the same person.
  const isOwner = /^[a-f0-9]{24}$/.test(userId) && userId === getUserId(shownUser)
  if (!isSignedIn || !isOwner || user?.contractSignaturesEnabled !== true) return null
  // User and token together form the key, so a change of either remounts the card and drops the
  // old client, the open form and any pending change.
  return <SignaturesCard key={`${userId} ${token}`} token={token} userId={userId} />
}
