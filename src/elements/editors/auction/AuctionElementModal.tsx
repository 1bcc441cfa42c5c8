/*
 * Runs the auction editor as a wizard of four steps over one draft. The draft is cleaned into a
 * payload at each render, and that same payload feeds the preview and the save, so both show the
 * same auction. Checks on the item name and the prices decide which steps can be reached and
 * whether saving goes through.
 */
import { Gavel } from 'lucide-react'
import type { AnyRecord } from '@protocol/fields'
import { text, useTranslation } from '@/lib/language/translate'
import { isBuildFeatureEnabled } from '@/lib/settings/features'
import {
  type AuctionPayload,
  normalizeAuctionPaymentMethods,
  readAuction,
} from '../../records/auction/auction'
import { applyAuctionBrandKit } from '../../records/common/brandKitStyling'
import AuctionStage from '../../stage/auction/AuctionStage'
import type { ElementEditorProps } from '../router/ElementEditorProps'
import { previewProps } from '../shared/previewProps'
import { translateLabels } from '../shared/translateLabels'
import { useElementDraft } from '../shared/useElementDraft'
import { ElementWizardShell } from '../wizard/ElementWizardShell'
import { ItemStep, LookStep, PaymentStep, PricesStep, priceFaults } from './auctionSteps'

/**
 * The order matters: the draft's step number is an index into this list, and the checks in the
 * component follow the same order.
 */
const STEPS = [
  { id: 'item', label: text('Item'), description: text('Say what is up for bids'), Body: ItemStep },
  { id: 'prices', label: text('Prices and time'), description: text('Set the rules'), Body: PricesStep },
  {
    id: 'payment',
    label: text('Payment'),
    description: text('Choose how the winner pays'),
    Body: PaymentStep,
  },
  { id: 'look', label: text('Look'), description: text('Choose how it looks'), Body: LookStep },
] as const

/** A new auction starts with empty texts, so that the fields show their placeholders. */
function readDraft(value: AnyRecord | null): AuctionPayload {
  // An existing auction keeps all that was read. Only a new one has its default texts and
  // estimated value blanked, while its other defaults stay.
  const auction = readAuction(value)
  if (value) return auction
  return { ...auction, name: '', item: { ...auction.item, name: '', description: '', estimatedValue: 0 } }
}

/** Creates or edits an auction. */
export default function AuctionElementModal(props: ElementEditorProps) {
  const t = useTranslation()
  const editor = useElementDraft(props, { read: readDraft, applyBrandKit: applyAuctionBrandKit })
  const { draft, step } = editor
  // A step number outside the list shows the first step.
  const { Body } = STEPS[step] ?? STEPS[0]
  // One entry for each step that can be wrong, at that step's index: item, then prices. Payment
  // and look have no entry and so never block.
  const isFilled = [draft.item.name.trim() !== '', Object.values(priceFaults(draft)).every((fault) => !fault)]
  // Step 0 is open at all times, since an empty slice passes. Leaving step 0 checks the name, and
  // leaving step 1 checks the prices too.
  const isFilledBefore = (at: number) => isFilled.slice(0, at).every(Boolean)
  const payload = normalizeAuctionPaymentMethods(readAuction({ ...draft, name: draft.name.trim() }), {
    tokenRewardsEnabled: isBuildFeatureEnabled('TOKEN_REWARDS'),
    cryptoPaymentsEnabled: false,
  })
  function save() {
    // Saving with a fault jumps to the first faulty step: with a name but bad prices, isFilled is
    // [true, false] and step 1 opens.
    if (isFilled.includes(false)) editor.setStep(isFilled.indexOf(false))
    else editor.save(payload)
  }
  return (
    <ElementWizardShell
      {...editor.shell}
      title={editor.isEditing ? t('Edit Auction') : t('Create Auction')}
      icon={Gavel}
      accentColor="#8b5cf6"
      steps={translateLabels(t, STEPS)}
      canProceed={isFilledBefore(step + 1)}
      canAccessStep={isFilledBefore}
      preview={
        <div className="relative size-full min-h-104">
          <AuctionStage {...previewProps('auction', payload)} />
        </div>
      }
      previewMode="raw"
      onSave={save}
    >
      <Body {...editor} />
    </ElementWizardShell>
  )
}
