/*
 * Holds the draft of a product showcase and leads the host through three steps to edit it. The
 * steps change the shared draft through `editor`, and on each render a payload is built from it,
 * which feeds the preview and is what gets saved. The draft keeps texts as typed, while the
 * payload has the blanks filled in. Saving first looks for a product that is not ready and, if
 * there is one, leads back to it.
 */
import { Plus, ShoppingBag } from 'lucide-react'
import { useState } from 'react'
import { Button } from '@/components/ui/Button'
import { TextField } from '@/components/ui/TextField'
import { text, useTranslation } from '@/lib/language/translate'
import { applyProductShowcaseBrandKit } from '../../records/common/brandKitStyling'
import type { ProductShowcase } from '../../records/showcase/productShowcase'
import type { ShowcaseProduct } from '../../records/showcase/showcaseProduct'
import ProductShowcaseStage from '../../stage/showcase/ProductShowcaseStage'
import type { ElementEditorProps } from '../router/ElementEditorProps'
import { EntryCard } from '../shared/EntryCard'
import { previewProps } from '../shared/previewProps'
import { translateLabels } from '../shared/translateLabels'
import { type ElementDraft, useElementDraft } from '../shared/useElementDraft'
import { ElementWizardShell } from '../wizard/ElementWizardShell'
import { BrandingStep, DisplayStep } from './lookSteps'
import { blankProduct, buildShowcasePayload, findShowcaseFault, readShowcaseDraft } from './showcaseDraft'
import { ShowcaseProductEditor } from './ShowcaseProductEditor'

/**
 * The order matters: the modal picks the body by position, 0 for products, 1 for display and 2 for
 * branding, and a fault on saving returns to step 0.
 */
const STEPS = [
  { id: 'products', label: text('Products'), description: text('Choose what you show') },
  { id: 'display', label: text('Display'), description: text('Place it on the stage') },
  { id: 'branding', label: text('Branding'), description: text('Choose how it looks') },
]

interface ProductsStepProps {
  editor: ElementDraft<ProductShowcase>
  /**
   * The product whose form is unfolded, or null when all are folded. A single id means that
   * opening one folds the other.
   */
  openId: string | null
  onOpen: (id: string | null) => void
}

function ProductsStep({ editor: { draft, patch, setDraft, setError }, openId, onOpen }: ProductsStepProps) {
  const t = useTranslation()
  const { products, mode } = draft

  // Finds the product by id in the draft as held when the change is applied, not in the `products`
  // of this render. An upload that ends late thus keeps edits made meanwhile, and if its product
  // was removed, no id matches and the change has no effect.
  function update(id: string, change: (product: ShowcaseProduct) => Partial<ShowcaseProduct>) {
    setError(null)
    setDraft((held) => ({
      ...held,
      products: held.products.map((one) => (one.id === id ? { ...one, ...change(one) } : one)),
    }))
  }

  // Just the step from one product to two leaves single mode. A host who then picks single again
  // keeps it when adding a third, because `products.length` is 2 by then.
  function add() {
    const product = blankProduct()
    // Attendees cannot turn the pages of a single card, so a second product would go unseen.
    patch({
      products: [...products, product],
      mode: mode === 'single' && products.length === 1 ? 'grid' : mode,
    })
    // Unfolds the new product's form right away, which folds the one open before.
    onOpen(product.id)
  }

  return (
    <div className="flex flex-col gap-4">
      <TextField
        label={t('Showcase name')}
        placeholder={products[0]?.name}
        value={draft.name}
        onChange={(name) => patch({ name })}
      />
      {products.map((product, index) => (
        <EntryCard
          key={product.id}
          entries={products}
          index={index}
          title={product.name || t('Product {number}', { number: index + 1 })}
          canRemove={products.length > 1}
          onToggle={() => onOpen(product.id === openId ? null : product.id)}
          onChange={(changed) => patch({ products: changed })}
        >
          {product.id === openId && (
            <ShowcaseProductEditor
              product={product}
              productIndex={index}
              onUpdate={(change) => update(product.id, change)}
            />
          )}
        </EntryCard>
      ))}
      <Button variant="outline" className="self-start" onClick={add}>
        <Plus aria-hidden /> {t('Add Product')}
      </Button>
    </div>
  )
}

/** Creates or edits a product showcase. */
export default function ProductShowcaseElementModal(props: ElementEditorProps) {
  const t = useTranslation()
  const editor = useElementDraft(props, {
    read: readShowcaseDraft,
    // With the typed name emptied, the payload falls back to the first product's trimmed name, so
    // this yields the name the showcase has when the host gives none.
    nameFor: (showcase) => buildShowcasePayload({ ...showcase, name: '' }).name,
    applyBrandKit: applyProductShowcaseBrandKit,
  })
  const { draft, step } = editor
  // Read on the first render alone: the first product starts unfolded, and later changes to the
  // draft do not move this choice.
  const [openId, setOpenId] = useState(draft.products[0]?.id ?? null)
  const payload = buildShowcasePayload(draft)

  // Checks the draft rather than the payload and stops at the first faulty product. With products
  // 2 and 3 both unnamed, product 2 is unfolded and named in the message; product 3 comes up at
  // the next attempt. Going to step 0 is needed because saving may be asked for from another step,
  // where the product's form is not mounted.
  function save() {
    const fault = findShowcaseFault(draft)
    if (!fault) return editor.save(payload)
    setOpenId(fault.productId)
    editor.setStep(0)
    editor.setError(fault.error)
  }

  return (
    <ElementWizardShell
      {...editor.shell}
      title={editor.isEditing ? t('Edit Product Showcase') : t('Create Product Showcase')}
      icon={ShoppingBag}
      steps={translateLabels(t, STEPS)}
      preview={<ProductShowcaseStage {...previewProps('product_showcase', payload)} />}
      previewMode="studio"
      onSave={save}
    >
      {step === 0 && <ProductsStep editor={editor} openId={openId} onOpen={setOpenId} />}
      {step === 1 && <DisplayStep editor={editor} />}
      {step === 2 && <BrandingStep editor={editor} />}
    </ElementWizardShell>
  )
}
