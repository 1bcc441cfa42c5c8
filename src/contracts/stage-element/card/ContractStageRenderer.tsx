/*
 * Draws a contract element as a card over the stage and joins its controls to the card's actions.
 * The raw data is read into a contract record, which goes with the other props into one `view`;
 * rights, signature slots, sending and proposals all work from that. The sheet calls its child
 * function with `isDocumentShown`, which is handed on to the slots. Signing and sending store
 * their record through the view's `onUpdate`.
 */
import { Maximize2, X } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { readContract } from '@/elements/records/contract'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import type { ContractViewProps } from '../ContractViewProps'
import { ContractSheet } from '../parts/ContractSheet'
import { SendForSignature } from '../parts/SendForSignature'
import { SignatureSlots } from '../parts/SignatureSlots'
import { ProposalBox } from '../proposal/ProposalBox'
import { viewerRights } from '../viewerRights'
import { sendContractForSignature, signContract } from './cardActions'

/**
 * The contract is any object here because the card reads it with `readContract` itself.
 */
export interface ContractStageRendererProps extends Omit<ContractViewProps, 'contract'> {
  /** A contract element's data with its name. */
  contract: object
  /**
   * Without it the card has no button for the full view.
   */
  onOpenFull?: () => void
  /** It sits in a preview's frame, and dims nothing behind it. */
  embedded?: boolean
}

/**
 * The card takes pointer events back from the layer around it, which gives them up so that clicks
 * beside a windowed card reach what lies beneath.
 */
const CARD =
  'dark pointer-events-auto m-auto flex size-full flex-col overflow-hidden bg-popover text-sm text-popover-foreground motion-safe:animate-rise'

/** The card of a contract on stage. It lies over its positioned parent. */
export function ContractStageRenderer({ onOpenFull, embedded, ...props }: ContractStageRendererProps) {
  const t = useTranslation()
  const contract = readContract(props.contract)
  // The record must come after the spread, or the raw object from the props would win.
  const view = { ...props, contract }
  const { canSend, canPropose } = viewerRights(view)
  // Any other mode fills the whole parent, without margin or rounded corners.
  const isWindow = contract.display_mode === 'modal'
  const name = contract.name || t('Contract')
  return (
    <div
      className={cn(
        'pointer-events-none absolute inset-0 flex',
        isWindow && 'p-2 sm:p-6',
        !embedded && 'bg-black/35',
      )}
    >
      <section
        aria-label={name}
        className={cn(CARD, isWindow && 'max-h-160 max-w-4xl rounded-2xl border shadow-float')}
      >
        <ContractSheet
          contract={contract}
          title={<h2 className="min-w-0 text-base font-semibold wrap-anywhere">{name}</h2>}
          tools={
            <>
              {view.proposalPanel}
              {onOpenFull && (
                <Button variant="ghost" size="icon" aria-label={t('Open full view')} onClick={onOpenFull}>
                  <Maximize2 aria-hidden />
                </Button>
              )}
              {view.onClose && (
                <Button variant="ghost" size="icon" aria-label={t('Close contract')} onClick={view.onClose}>
                  <X aria-hidden />
                </Button>
              )}
            </>
          }
        >
          {(isDocumentShown) => (
            <>
              <SignatureSlots
                {...{ view, isDocumentShown }}
                onSign={(party, mark) => signContract(view, party, mark)}
              />
              {canSend && (
                <SendForSignature view={view} onSend={(to) => sendContractForSignature(view, to)} />
              )}
              {canPropose && <ProposalBox view={view} />}
            </>
          )}
        </ContractSheet>
      </section>
    </div>
  )
}
