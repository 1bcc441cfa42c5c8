/*
 * Shows the signature of each party to a contract and lets the viewer sign in the slot that is
 * theirs. SignatureSlots decides whether there is anything to show and in which order; each
 * SignatureSlot then compares the contract with what the viewer had before them when they last
 * pressed the button. The mark from the form goes to onSign together with the signing time of the
 * other party's signature that was read. A signature without data is fetched by ListedSignature.
 */
import { useQuery } from '@tanstack/react-query'
import { CircleCheck, PenLine } from 'lucide-react'
import { useState } from 'react'
import { recordOf } from '@protocol/fields'
import { Button } from '@/components/ui/Button'
import { Skeleton } from '@/components/ui/Skeleton'
import { useHeldElement } from '@/elements/layer/useHeldElement'
import {
  CONTRACT_PARTIES,
  type ContractParty,
  type ContractSignature,
  contractSignatureList,
  labelOfParty,
  signatureMethodsOf,
  signatureNotSeen,
  signatureOfOther,
  signatureOfParty,
  takesSignatures,
} from '@/elements/records/contract'
import { apiClient } from '@/lib/api/apiClient'
import { useTranslation } from '@/lib/language/translate'
import { formatDayTime } from '@/lib/time/formats'
import type { SignatureMark } from '../contractChanges'
import type { ContractViewProps } from '../ContractViewProps'
import { viewerRights } from '../viewerRights'
import { SignatureForm } from './SignatureForm'
import { SignatureInk } from './SignatureInk'

interface SignatureSlotsProps {
  view: ContractViewProps
  onSign: (party: ContractParty, mark: SignatureMark) => Promise<boolean>
  /** Nobody can sign before they could read the document. */
  isDocumentShown: boolean
}

/** The library's list leaves out drawings, so this loads the contract itself. */
function ListedSignature({
  contractId = '',
  signature: { party, signed_at },
  label,
}: {
  contractId?: string
  signature: ContractSignature
  label: string
}) {
  const t = useTranslation()
  // The signing time is part of the key, so a newer signature of the same party is fetched and not
  // answered with the cached older one.
  const { data, isPending, isError } = useQuery({
    queryKey: ['contractSignature', contractId, party, signed_at],
    queryFn: async () => {
      const stored = await apiClient.entities.Element.get(contractId)
      // A query function may not resolve to undefined, so a signature that is gone or has no data
      // becomes an empty string, for which nothing is rendered.
      return signatureOfParty(recordOf(stored?.data), party)?.signature_data ?? ''
    },
  })
  if (isPending) return <Skeleton className="h-20 rounded-lg" />
  if (isError)
    return (
      <p role="alert" className="text-xs text-muted-foreground">
        {t('The signature could not be shown. Open the contract again.')}
      </p>
    )
  return data ? <SignatureInk data={data} label={label} /> : null
}

/**
 * One party's slot holds either the open form or the stored signature with its notes and the
 * button. With maskSignatures, the ink, the name and the note about an unseen signature are
 * hidden, but the check mark and the signing time remain.
 */
function SignatureSlot({
  view,
  party,
  onSign,
  isDocumentShown,
}: SignatureSlotsProps & { party: ContractParty }) {
  const t = useTranslation()
  const { contract } = view
  const [isSigning, setSigning] = useState(false)
  // The host may change the text until a guest signs. On a phone the guest may not see that.
  const ownLabel = labelOfParty(contract, party)
  // For the guest, a change of the document's digest or of the label on their own line counts as
  // new terms. For the host this stays undefined, so new terms never close the host's form.
  const terms = party === 'participant' ? `${contract._documentDigest} ${ownLabel}` : undefined
  // The signing time stands for the other party's signature, and an empty string means that they
  // have not signed.
  const seen = signatureOfOther(contract, party)?.signed_at ?? ''
  // What the viewer had before them at the first render or at the last press of the button. Going
  // from empty to 10:00 is a first signature and leaves the form open; going from 10:00 to 10:01,
  // or back to empty, counts as replaced.
  const [read, setRead] = useState({ terms, seen })
  // Both may sign at the same time. But a signature that was replaced has to be read again.
  const wasReplaced = read.seen !== '' && read.seen !== seen
  const hasChanged = wasReplaced || read.terms !== terms
  const signature = signatureOfParty(contract, party)
  const notSeen = signatureNotSeen(contract, party)
  const isOwn = viewerRights(view).signsAs === party
  // Derived on each render, so a change closes the form at once while isSigning stays true. If the
  // contract returns to the terms that were read, the form opens again without a press.
  const isFormOpen = isOwn && isSigning && !hasChanged
  useHeldElement(contract.id ?? '', isFormOpen, { isOnlyForStage: true })
  const label = ownLabel || (party === 'host' ? t('Host signature') : t('Guest signature'))
  return (
    <section aria-label={label} className="flex flex-col gap-2">
      <h3 className="flex items-center gap-1.5 text-xs font-medium text-muted-foreground">
        <span className="min-w-0 wrap-anywhere">{label}</span>
        {signature && <CircleCheck aria-label={t('Signed')} className="size-3.5 shrink-0 text-success" />}
      </h3>
      {isFormOpen ? (
        <SignatureForm
          methods={signatureMethodsOf(contract)}
          onSign={(mark) => onSign(party, { ...mark, seen: read.seen })}
          onDone={() => setSigning(false)}
        />
      ) : (
        <>
          {signature &&
            !view.maskSignatures &&
            (signature.signature_data ? (
              <SignatureInk data={signature.signature_data} label={label} />
            ) : (
              <ListedSignature contractId={contract.id} signature={signature} label={label} />
            ))}
          {signature && (
            <p className="flex flex-wrap justify-between gap-x-3 text-xs">
              <span className="min-w-0 font-medium wrap-anywhere">
                {!view.maskSignatures && signature.user_name}
              </span>
              <span className="text-muted-foreground">{formatDayTime(signature.signed_at)}</span>
            </p>
          )}
          {notSeen && !view.maskSignatures && (
            <p className="text-xs wrap-anywhere text-muted-foreground">
              {t('Signed before seeing the signature of {name}', { name: notSeen.user_name })}
            </p>
          )}
          {signature?.is_address_proved !== undefined && view.isHost && (
            <p className="truncate text-xs text-muted-foreground">
              {signature.user_email ?? t('No confirmed email address')}
            </p>
          )}
          {!signature && !isOwn && (
            <p className="grid h-20 place-items-center rounded-lg border border-dashed border-input px-3 text-xs text-muted-foreground">
              {party === 'participant' && contract.sent_to_name
                ? t('Waiting for {name}', { name: contract.sent_to_name })
                : t('Not signed yet')}
            </p>
          )}
          {isOwn && hasChanged && (
            <p role="alert" className="text-xs text-warning">
              {t('Review the updated contract before signing.')}
            </p>
          )}
          {isOwn && (
            <Button
              variant={signature ? 'ghost' : 'default'}
              size={signature ? 'sm' : 'lg'}
              disabled={!isDocumentShown}
              onClick={() => {
                // The press accepts what is on the screen now as read. This has to happen together
                // with setSigning, because the form stays closed as long as the recorded state
                // differs from the current one.
                setRead({ terms, seen })
                setSigning(true)
              }}
            >
              <PenLine aria-hidden />
              {signature ? t('Sign again') : t('Sign contract')}
            </Button>
          )}
        </>
      )}
    </section>
  )
}

/** The signature of each party, and the way to give one's own. A contract for review alone has none. */
export function SignatureSlots(props: SignatureSlotsProps) {
  const { contract } = props.view
  // Signatures that were already given are still shown on a contract that takes none.
  if (!takesSignatures(contract) && contractSignatureList(contract).length === 0) return null
  // A guest's own comes first: on a phone the second lies below the edge.
  const parties = props.view.isHost || props.view.isPreview ? CONTRACT_PARTIES : CONTRACT_PARTIES.toReversed()
  // With the party as key, each slot keeps its own form and read state even if the order of the
  // two is reversed.
  return parties.map((party) => <SignatureSlot key={party} {...props} party={party} />)
}
