/*
 * Renders the form for one product and reports each edit as a function from the product to the
 * fields that change. The form keeps no copy of the product: values come in by props and go out
 * through `onUpdate`, directly for pictures and through `patch` for the other fields. Invalid
 * input is let into the draft so that the host can go on typing; the check before saving is what
 * holds it back.
 */
import { Plus, X } from 'lucide-react'
import { textOf } from '@protocol/fields'
import { Button } from '@/components/ui/Button'
import { Input } from '@/components/ui/Input'
import { TextAreaField } from '@/components/ui/TextAreaField'
import { TextField } from '@/components/ui/TextField'
import { normalizeWebAddress, WEB_ADDRESS_HINT } from '@/lib/forms/fieldChecks'
import { useTranslation } from '@/lib/language/translate'
import type { ShowcaseProduct } from '../../records/showcase/showcaseProduct'
import { AmountField } from '../../selling/AmountField'
import { CURRENCY_OPTIONS } from '../../selling/productLabels'
import { EditorSection, SelectField } from '../shared/controls'
import { ProductImages } from './ProductImages'
import { opensLink, SHOWCASE_FEATURE_LIMIT } from './showcaseDraft'

interface FieldsProps {
  product: ShowcaseProduct
  /**
   * Takes just the fields to replace; those left out keep their values.
   */
  patch: (fields: Partial<ShowcaseProduct>) => void
}

function ButtonFields({ product, patch }: FieldsProps) {
  const t = useTranslation()
  const { ctaType, ctaText, ctaUrl } = product
  // True for a type other than `message_host` and `none`, so the same rule decides here and in the
  // check before saving whether a link is required.
  const needsLink = opensLink(product)
  const types = [
    { value: 'external', label: t('Open a link') },
    { value: 'message_host', label: t('Message Host') },
    { value: 'none', label: t('No button') },
  ]
  // Choosing another type changes `ctaType` alone. The link stays in the draft while its box is
  // disabled and is there again when the host returns to a type that opens one. An empty link
  // shows no error while the form is filled in. The placeholder of the button text is the wording
  // that the payload uses when that text is left blank.
  return (
    <div className="grid grid-cols-2 gap-4">
      <SelectField
        label={t('CTA Type')}
        options={types}
        value={ctaType}
        onChange={(chosen) => patch({ ctaType: chosen })}
      />
      <TextField
        label={t('Button Text')}
        placeholder={ctaType === 'message_host' ? t('Message Host') : t('Buy Now')}
        value={ctaText}
        onChange={(typed) => patch({ ctaText: typed })}
      />
      <TextField
        className="col-span-2"
        label={needsLink ? t('CTA URL *') : t('CTA URL')}
        placeholder={needsLink ? 'https://...' : t('Not needed')}
        inputMode="url"
        disabled={!needsLink}
        error={needsLink && ctaUrl && !normalizeWebAddress(ctaUrl).ok && t(WEB_ADDRESS_HINT)}
        value={ctaUrl}
        onChange={(typed) => patch({ ctaUrl: typed })}
      />
    </div>
  )
}

/**
 * A new feature is an empty string, so it counts toward the limit at once, while the payload
 * leaves blank ones out. Rows are keyed by position because texts can repeat or be empty. `with`
 * and `toSpliced` return new arrays and leave the draft's own untouched: removing index 1 from a,
 * b, c gives a, c.
 */
function Features({ product: { features }, patch }: FieldsProps) {
  const t = useTranslation()
  return (
    <EditorSection
      title={t('Features ({count}/{limit})', { count: features.length, limit: SHOWCASE_FEATURE_LIMIT })}
      description={features.length === 0 ? t('Add up to five quick reasons to buy.') : undefined}
      action={
        <Button
          variant="outline"
          size="sm"
          disabled={features.length >= SHOWCASE_FEATURE_LIMIT}
          onClick={() => patch({ features: [...features, ''] })}
        >
          <Plus aria-hidden /> {t('Add Feature')}
        </Button>
      }
    >
      {features.map((feature, index) => (
        <div key={index} className="flex gap-2">
          <Input
            aria-label={t('Feature {number}', { number: index + 1 })}
            placeholder={t('Bonus training included')}
            value={textOf(feature)}
            onChange={({ target }) => patch({ features: features.with(index, target.value) })}
          />
          <Button
            variant="ghost"
            size="icon"
            aria-label={t('Remove feature {number}', { number: index + 1 })}
            onClick={() => patch({ features: features.toSpliced(index, 1) })}
          >
            <X aria-hidden />
          </Button>
        </div>
      ))}
    </EditorSection>
  )
}

interface ShowcaseProductEditorProps {
  product: ShowcaseProduct
  /**
   * Counted from 0; the pictures' section gets it plus one, as the host counts.
   */
  productIndex: number
  /**
   * The function receives the product as held when the change is applied, and the fields it
   * returns are merged into it.
   */
  onUpdate: (change: (product: ShowcaseProduct) => Partial<ShowcaseProduct>) => void
}

/** The form of one product of a showcase. Mount it anew for each. */
export function ShowcaseProductEditor({ product, productIndex, onUpdate }: ShowcaseProductEditorProps) {
  const t = useTranslation()
  // Ignores the held product, which suits a field whose new value is known in full when the host
  // types it. A value that builds on the held one after a wait, like the picture list after an
  // upload, has to go through `onUpdate` itself.
  const patch = (fields: Partial<ShowcaseProduct>) => onUpdate(() => fields)
  const { currency } = product
  // An emptied box means that no stock is given and is stored as null, which differs from 0, sold
  // out or not. Other input becomes a whole number from 0 up: 3.7 gives 3, -2 gives 0, and text
  // that is no number gives NaN, which `|| 0` turns into 0.
  const takeStock = (typed: string) =>
    patch({ inventory: typed === '' ? null : Math.max(0, Math.floor(Number(typed)) || 0) })
  // A price without a value becomes 0, whereas an emptied compare price is passed on as it comes.
  // `??` does not replace NaN, so an unreadable price stays in the draft as NaN and the check
  // before saving refuses it. Coupon codes are put in capitals as they are typed. The stock box
  // shows null as empty but 0 as 0, which is why it uses `??` and not `||`.
  return (
    <div className="flex flex-col gap-5">
      <div className="grid gap-4 sm:grid-cols-2">
        <TextField
          label={t('Product Name *')}
          placeholder={t('Early Access Beta Pass')}
          value={product.name}
          onChange={(name) => patch({ name })}
        />
        <TextField
          label={t('Short Description')}
          placeholder={t('Fast one-line offer')}
          maxLength={100}
          value={product.shortDescription}
          onChange={(shortDescription) => patch({ shortDescription })}
        />
      </div>
      <TextAreaField
        label={t('Full Description')}
        placeholder={t('What the audience gets, who it is for, and why it matters.')}
        maxLength={500}
        value={product.description}
        onChange={(description) => patch({ description })}
      />
      <ProductImages
        images={product.images}
        number={productIndex + 1}
        onChange={(change) => onUpdate(({ images }) => ({ images: change(images) }))}
      />
      <div className="grid gap-4 sm:grid-cols-3">
        <AmountField
          label={t('Price *')}
          currency={currency}
          value={product.price}
          onChange={(price) => patch({ price: price ?? 0 })}
        />
        <SelectField
          label={t('Currency')}
          options={CURRENCY_OPTIONS}
          value={currency}
          onChange={(chosen) => patch({ currency: chosen })}
        />
        <AmountField
          label={t('Compare Price')}
          placeholder={t('Original')}
          currency={currency}
          value={product.compareAtPrice}
          onChange={(compareAtPrice) => patch({ compareAtPrice })}
        />
      </div>
      <ButtonFields product={product} patch={patch} />
      <div className="grid gap-4 sm:grid-cols-3">
        <TextField
          label={t('Coupon Code')}
          placeholder="LIVE20"
          value={product.couponCode}
          onChange={(code) => patch({ couponCode: code.toUpperCase() })}
        />
        <TextField
          label={t('Badge Text')}
          placeholder={t('Limited')}
          value={product.badgeText}
          onChange={(badgeText) => patch({ badgeText })}
        />
        <TextField
          label={t('Inventory')}
          help={t('Sales don’t count this down: keep it up to date yourself.')}
          type="number"
          min={0}
          placeholder={t('Stock count')}
          value={String(product.inventory ?? '')}
          onChange={takeStock}
        />
      </div>
      <Features product={product} patch={patch} />
    </div>
  )
}
