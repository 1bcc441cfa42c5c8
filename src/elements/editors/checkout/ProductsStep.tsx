/*
 * Edits the products that a checkout sells, each either linked to a catalog product by `productId`
 * or described by fields of its own. `ProductsStep` loads the catalog and draws one card per line;
 * `LineFields` chooses the source and shows either the catalog's price or `OwnProductFields`.
 * Field changes travel back up as partial lines to `patchLine`, which merges them into the latest
 * draft by line id. Adding, moving and removing lines replaces the whole list through `patch`.
 */
import { Plus } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { ErrorText } from '@/components/ui/ErrorText'
import { TextField } from '@/components/ui/TextField'
import { useTranslation } from '@/lib/language/translate'
import { formatMoney } from '@/lib/money'
import {
  askingWhereTo,
  type CheckoutProduct,
  createCheckoutProduct,
  fillFromCatalog,
} from '../../records/selling/checkout'
import type { CommerceProduct } from '../../records/selling/commerce'
import { AmountField } from '../../selling/AmountField'
import { CURRENCY_OPTIONS, PRODUCT_TYPE_OPTIONS } from '../../selling/productLabels'
import { ProductPicture } from '../../selling/ProductPicture'
import { useCatalog } from '../../selling/useCatalog'
import { NumberField, SelectField } from '../shared/controls'
import { EntryCard } from '../shared/EntryCard'
import { PictureField } from '../shared/files/PictureField'
import { RecurringFields } from '../shared/RecurringFields'
import { translateLabels } from '../shared/translateLabels'
import { currencyOf, INVALID_DOWNLOAD_URL, isBrokenLink, type StepProps } from './checkoutDraft'

/**
 * Stands for "no catalog product" in the select, which needs a value for every option. It isn't
 * stored: `pick` turns it into an undefined `productId`.
 */
const OWN_PRODUCT = 'own'

interface LineProps {
  line: CheckoutProduct
  /**
   * Takes only the changed fields; the others keep the values they have when the change is
   * applied.
   */
  patch: (fields: Partial<CheckoutProduct>) => void
}

/**
 * Fields for a line without a `productId`. The download address is shown for digital products
 * only, but it stays in the line when the type changes, and `findCheckoutFault` ignores it for
 * other types. An empty address gives no error, since `isBrokenLink` accepts it. The currency is
 * set per line, though a checkout with two different currencies is refused as a whole.
 */
function OwnProductFields({ line, patch }: LineProps) {
  const t = useTranslation()
  return (
    <>
      <TextField label={t('Product Name *')} value={line.name} onChange={(name) => patch({ name })} />
      <TextField
        label={t('Description')}
        value={line.description}
        onChange={(description) => patch({ description })}
      />
      <div className="grid gap-4 sm:grid-cols-3">
        <AmountField
          label={t('Price *')}
          currency={line.currency}
          value={line.price}
          onChange={(price) => patch({ price: price ?? 0 })}
        />
        <SelectField
          label={t('Currency')}
          options={CURRENCY_OPTIONS}
          value={line.currency}
          onChange={(currency) => patch({ currency })}
        />
        <SelectField
          label={t('Type')}
          options={translateLabels(t, PRODUCT_TYPE_OPTIONS)}
          value={line.type}
          onChange={(type) => patch({ type })}
        />
      </div>
      {line.type === 'digital' && (
        <TextField
          label={t('Download URL (digital)')}
          help={t('Buyers get it only once they have paid.')}
          error={isBrokenLink(line.download_url) && t(INVALID_DOWNLOAD_URL)}
          placeholder="https://..."
          inputMode="url"
          value={line.download_url ?? ''}
          onChange={(address) => patch({ download_url: address })}
        />
      )}
      <PictureField label={t('Image')} value={line.image} onChange={(image) => patch({ image })} />
      <RecurringFields terms={line} patch={patch} />
    </>
  )
}

/**
 * Fields of one line, with `catalog` undefined as long as there is no list to choose from. The
 * starting quantity is limited by the line's own `maxQuantity`, which itself goes from 1 to
 * 10,000.
 */
function LineFields({
  line,
  patch,
  catalog,
}: LineProps & { catalog: readonly CommerceProduct[] | undefined }) {
  const t = useTranslation()
  // Only an explicit `false` takes a product off sale; one without `isActive` counts as on sale.
  const onSale = catalog?.filter(({ isActive }) => isActive !== false) ?? []
  // Undefined for a line of its own, but also while the catalog is absent and when the linked
  // product is no longer on sale. The code below has to tell these cases apart.
  const linked = onSale.find(({ _id }) => _id === line.productId)
  // The last entry keeps a link selectable that has no match in `onSale`. For a line linked to
  // 'kit' before the catalog has arrived, the options are the own product and 'kit' under the
  // line's stored name; without it the select would have a value that none of its options has.
  const sources = [
    { value: OWN_PRODUCT, label: t('A product of its own') },
    ...onSale.map(({ _id, name = '' }) => ({ value: _id, label: name })),
    ...(line.productId && !linked ? [{ value: line.productId, label: line.name }] : []),
  ]
  // A catalog product overwrites the line with its details. Going back to an own product removes
  // only the link, so the copied name and price stay as a start for editing. Picking the kept
  // option of a product that is off sale matches neither branch and changes nothing.
  const pick = (id: string) => {
    const product = onSale.find(({ _id }) => _id === id)
    if (product) patch(fillFromCatalog(line, product))
    else if (id === OWN_PRODUCT) patch({ productId: undefined })
  }
  // Waits for the catalog, because until then each linked line would be reported as no longer on
  // sale.
  const error = catalog && line.productId && !linked && t('{name} is no longer on sale.', { name: line.name })
  return (
    <>
      <SelectField
        label={t('From your catalog')}
        error={error}
        options={sources}
        value={line.productId ?? OWN_PRODUCT}
        onChange={pick}
      />
      {line.productId ? (
        <div className="flex items-center gap-3 text-sm">
          <ProductPicture image={line.image} />
          <div>
            <p className="font-semibold tabular-nums">
              {formatMoney(linked?.price ?? line.price, linked?.currency ?? line.currency)}
            </p>
            <p className="text-xs text-muted-foreground">
              {t('Price and download follow your catalog. Change them under Monetize.')}
            </p>
          </div>
        </div>
      ) : (
        <OwnProductFields line={line} patch={patch} />
      )}
      <div className="grid grid-cols-2 items-end gap-4">
        <NumberField
          label={t('Quantity to start with')}
          min={1}
          max={line.maxQuantity}
          value={line.quantity}
          onChange={(quantity) => patch({ quantity })}
        />
        <NumberField
          label={t('Most per buyer')}
          min={1}
          max={10_000}
          value={line.maxQuantity}
          onChange={(maxQuantity) => patch({ maxQuantity })}
        />
      </div>
    </>
  )
}

/** What a checkout sells. */
export function ProductsStep({ editor: { draft, patch, setDraft, setError } }: StepProps) {
  const t = useTranslation()
  const { products: catalog, isError } = useCatalog()
  const { products } = draft
  // A new line takes the currency of the first product. In a checkout priced in EUR it starts in
  // EUR, so adding it doesn't by itself cause the mixed currencies that `findCheckoutFault`
  // refuses.
  const add = () =>
    patch({
      products: [...products, { ...createCheckoutProduct('', products.length), currency: currencyOf(draft) }],
    })

  // By id and on the latest draft: a picture may finish uploading after other changes.
  function patchLine(id: string, fields: Partial<CheckoutProduct>) {
    // This path uses `setDraft` and not `patch`, so it clears the editor's error itself.
    setError(null)
    setDraft((held) => {
      // If the line was removed in the meantime, no id matches and the late change is dropped
      // without touching the other lines.
      const lines = held.products.map((line) => (line.id === id ? { ...line, ...fields } : line))
      const changed = { ...held, products: lines }
      // The type decides whether goods have to be sent, so a change that carries one also updates
      // the address field of the form. Other changes, such as a name or a picture, leave the form
      // alone.
      return fields.type === undefined ? changed : askingWhereTo(changed)
    })
  }

  // The last remaining product can't be removed, so the checkout keeps something to sell and
  // `currencyOf` a product to read from.
  return (
    <div className="flex flex-col gap-4">
      <TextField label={t('Checkout name')} value={draft.name} onChange={(name) => patch({ name })} />
      {isError && (
        <ErrorText role="alert">{t('Could not load your products. Please refresh to try again.')}</ErrorText>
      )}
      {products.map((line, index) => (
        <EntryCard
          key={line.id}
          entries={products}
          index={index}
          title={line.name || t('Product {number}', { number: index + 1 })}
          canRemove={products.length > 1}
          onChange={(changed) => patch({ products: changed })}
        >
          <LineFields line={line} catalog={catalog} patch={(fields) => patchLine(line.id, fields)} />
        </EntryCard>
      ))}
      <Button variant="outline" className="self-start" onClick={add}>
        <Plus aria-hidden /> {t('Add Product')}
      </Button>
    </div>
  )
}
