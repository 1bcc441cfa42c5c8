import { FileClock, FilePenLine } from 'lucide-react'
import { useId, useState } from 'react'
import { Button } from '@/components/ui/Button'
import { Input } from '@/components/ui/Input'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { EMAIL_MAX_LENGTH } from '../../core/document/isValidContractEmail'
import { usePageRegistry } from '../../core/viewer/usePageRegistry'
import { type FollowedView, scrollToPage } from '../../core/viewer/viewPosition'
import type { LoadedCopy } from '../session/ContractSigningSession'
import { isFinalReady } from '../session/viewRules'
import type { RecipientVisit } from '../visit/RecipientVisit'
import { ActionsColumn } from './ActionsColumn'
import { type CopyFacts, describeMissingPreview } from './describeCopy'
import type { SignerRedirect } from './signerRedirect'
import { VisitDocument, VisitSigningDialog } from './VisitParts'

/** Asks a participant for the address to which their signed copy goes. */
export function EmailCapture({ visit, onSkip }: { visit: RecipientVisit; onSkip: () => void }) {
  const t = useTranslation()
  const inputId = useId()
  const [address, setAddress] = useState('')
  const isBusy = useLive(visit.state, (state) => state.isBusy)
  return (
    <form
      className="border-b bg-primary/5 px-4 py-3 @2xl:px-6"
      onSubmit={(event) => {
        event.preventDefault()
        void visit.saveEmail(address)
      }}
    >
      <fieldset disabled={isBusy} className="flex min-w-0 flex-wrap items-center gap-2">
        <label htmlFor={inputId} className="mr-2 font-medium">
          {t('Enter your email to receive your copy')}
        </label>
        <Input
          id={inputId}
          required
          type="email"
          autoComplete="email"
          maxLength={EMAIL_MAX_LENGTH}
          className="w-64 max-w-sm grow"
          value={address}
          onChange={(event) => setAddress(event.target.value)}
        />
        <Button type="submit" variant="outline">
          {t('Continue')}
        </Button>
        <Button type="button" variant="ghost" onClick={onSkip}>
          {t('Not now')}
        </Button>
      </fieldset>
    </form>
  )
}

function Amendments({ text }: { text: string }) {
  const t = useTranslation()
  return (
    <section
      aria-label={t('Amendments')}
      // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- keyboards scroll it
      tabIndex={0}
      className="focus-ring shrink-0 overflow-y-auto border-t border-warning/30 bg-warning/7 px-5 py-4 -outline-offset-2! @4xl:max-h-48 @4xl:px-6"
    >
      <h2 className="mb-1 flex items-center gap-2 font-semibold">
        <FilePenLine aria-hidden className="size-4 text-warning" />
        {t('Amendments')}
      </h2>
      <p className="max-w-reading wrap-anywhere whitespace-pre-wrap">{text}</p>
    </section>
  )
}

interface CopyScreenProps {
  visit: RecipientVisit
  copy: LoadedCopy
  facts: CopyFacts
  redirect: SignerRedirect | null
  followView?: FollowedView | null
}

/** The document, and what its signer can do with it. */
export function CopyScreen({ visit, copy, facts, redirect, followView }: CopyScreenProps) {
  const t = useTranslation()
  const registry = usePageRegistry()
  const { view } = copy
  return (
    <div className="flex shrink-0 grow flex-col @4xl:min-h-80 @4xl:basis-0 @4xl:flex-row">
      <div className="flex min-w-0 grow flex-col @4xl:basis-0">
        {copy.bytes ? (
          <VisitDocument
            {...registry}
            visit={visit}
            copy={copy}
            followView={followView}
            zoom={followView?.zoom}
            className="@max-4xl:h-[max(20rem,100dvh_-_17rem)]"
          />
        ) : (
          <p
            role={isFinalReady(view) ? 'alert' : 'status'}
            className="flex grow flex-col items-center justify-center gap-3 bg-secondary p-12 text-center text-muted-foreground"
          >
            <FileClock aria-hidden className="size-8 stroke-[1.5]" />
            {t(describeMissingPreview(view))}
          </p>
        )}
        {!copy.final && view.amendments && <Amendments text={view.amendments} />}
      </div>
      <ActionsColumn
        visit={visit}
        facts={facts}
        redirect={redirect}
        onShowPage={(page) => scrollToPage(registry.pageNodes, page)}
      />
      <VisitSigningDialog visit={visit} />
    </div>
  )
}
