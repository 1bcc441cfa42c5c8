/*
 * Runs the six-step checkout wizard beside a live preview of the buyer's panel. The edited draft
 * is first brought in line with the catalog, and that adjusted draft is what the steps, the
 * preview and the save all use. Saving checks it for a fault and either stores the built payload
 * or leads back to the step at fault.
 */
import { CreditCard } from 'lucide-react'
import { useEffect, useMemo, useState } from 'react'
import { text, useTranslation } from '@/lib/language/translate'
import { applyCheckoutBrandKit } from '../../records/common/brandKitStyling'
import { type CheckoutPayload, readCheckout } from '../../records/selling/checkout'
import { useCatalog } from '../../selling/useCatalog'
import { usePaymentAvailability } from '../../selling/usePaymentAvailability'
import { Checkout } from '../../stage/checkout/Checkout'
import { CheckoutPanel } from '../../stage/checkout/panel/CheckoutPanel'
import type { ElementEditorProps } from '../router/ElementEditorProps'
import { translateLabels } from '../shared/translateLabels'
import { useElementDraft } from '../shared/useElementDraft'
import { ElementWizardShell } from '../wizard/ElementWizardShell'
import { AfterPurchaseStep } from './AfterPurchaseStep'
import { BrandingStep, FormStep } from './buyerSteps'
import {
  asSoldNow,
  buildCheckoutPayload,
  findCheckoutFault,
  hasMixedCurrencies,
  MIXED_CURRENCIES,
  readCheckoutDraft,
} from './checkoutDraft'
import { PaymentStep } from './PaymentStep'
import { PricingStep } from './PricingStep'
import { ProductsStep } from './ProductsStep'

/**
 * The ids are matched by the step that a fault names and by the preview's choice of view, so
 * renaming one means changing those too. The order can change freely, since places are looked up
 * by id.
 */
const STEPS = [
  { id: 'products', label: text('Products'), description: text('Choose what you sell'), Body: ProductsStep },
  {
    id: 'pricing',
    label: text('Pricing'),
    description: text('Add discounts, tax and shipping'),
    Body: PricingStep,
  },
  { id: 'payment', label: text('Payment'), description: text('Choose how buyers pay'), Body: PaymentStep },
  { id: 'form', label: text('Form'), description: text('Choose what buyers are asked'), Body: FormStep },
  { id: 'branding', label: text('Branding'), description: text('Choose how it looks'), Body: BrandingStep },
  {
    id: 'after',
    label: text('After purchase'),
    description: text('Choose what happens after a purchase'),
    Body: AfterPurchaseStep,
  },
] as const

/** The buyer's panel, at the step that shows what is being edited. */
function Preview({ draft, at }: { draft: CheckoutPayload; at: 'cart' | 'details' }) {
  // Built once and kept, so that the panel's own state survives each edit; later drafts are fed in
  // by the effect below.
  const [checkout] = useState(() => new Checkout({ checkout: draft }))
  // Sends the draft through the same build as a save and reads it back, so the panel shows what
  // the stored record would give.
  useEffect(
    () => checkout.cart.take({ checkout: readCheckout(buildCheckoutPayload(draft)) }),
    [checkout, draft],
  )
  // Kept apart from the effect above, so that editing the draft does not throw the panel back to
  // this view.
  useEffect(() => checkout.goTo(at), [checkout, at])
  return <CheckoutPanel checkout={checkout} />
}

/** Creates or edits a checkout. */
export default function CheckoutElementModal(props: ElementEditorProps) {
  const t = useTranslation()
  const edited = useElementDraft(props, { read: readCheckoutDraft, applyBrandKit: applyCheckoutBrandKit })
  const { products } = useCatalog()
  // The catalog may have changed since the checkout was saved, also the currency of its products.
  const draft = useMemo(() => asSoldNow(edited.draft, products), [edited.draft, products])
  // Only the draft is swapped; the setters still write to the underlying one, and the catalog's
  // data is then laid over it again.
  const editor = { ...edited, draft }
  const { step } = editor
  const payments = usePaymentAvailability()
  const { id, Body } = STEPS[step] ?? STEPS[0]

  function save() {
    // The draft alone cannot tell whether a payment method can be used, so the check also gets
    // what is available to this host.
    const fault = findCheckoutFault(draft, payments)
    if (!fault) return editor.save(buildCheckoutPayload(draft))
    // The fault names its step by id, while the wizard counts steps by index.
    editor.setStep(STEPS.findIndex((one) => one.id === fault.step))
    editor.setError(fault.error)
  }

  return (
    <ElementWizardShell
      {...editor.shell}
      title={editor.isEditing ? t('Edit Checkout') : t('Create Checkout')}
      icon={CreditCard}
      accentColor="#8b5cf6"
      steps={translateLabels(t, STEPS)}
      preview={
        hasMixedCurrencies(draft) ? (
          <p className="p-5 text-sm text-balance text-warning">{t(MIXED_CURRENCIES)}</p>
        ) : (
          <Preview draft={draft} at={id === 'payment' || id === 'form' ? 'details' : 'cart'} />
        )
      }
      previewMode="raw"
      onSave={save}
    >
      <Body editor={editor} />
    </ElementWizardShell>
  )
}
