/*
 * Shows one product of the catalog with its price and state, and lets the host sync, edit or
 * delete it. The row changes nothing in its own data: after a successful sync or deletion it calls
 * onChanged, and the list brings the new state. Editing is handed to the parent through onEdit.
 * The sync button and the Stripe badge exclude each other, as both depend on stripePriceId.
 */
import { Check, Pencil, RefreshCw, Trash2 } from 'lucide-react'
import { useAction } from '@/components/actions/useAction'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { type CommerceProduct, productFormOf } from '@/elements/records/selling/commerce'
import { commerceApi } from '@/elements/selling/commerceApi'
import { priceText, PRODUCT_TYPE_OPTIONS } from '@/elements/selling/productLabels'
import { ProductPicture } from '@/elements/selling/ProductPicture'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { text, type Translate, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { formatMoney } from '@/lib/money'
import { toast } from '@/lib/toasts/toast'

/**
 * Resolves to whether the host agreed. A product without a name gets a general title, which avoids
 * a question about an empty pair of quotes.
 */
const confirmDeletion = (t: Translate, name: string) =>
  confirmDialog({
    title: name ? t('Delete "{name}"?', { name }) : text('Delete this product?'),
    description: [
      t('This product will be removed from your catalog. Existing past orders stay in your history.'),
      t('Checkouts that you have prepared with it can no longer sell it.'),
    ].join(' '),
    subject: name,
    badge: text('Catalog item'),
    confirmLabel: text('Delete product'),
    cancelLabel: text('Keep product'),
    tone: 'danger',
    icon: 'product',
  })

interface ProductRowProps {
  /**
   * The record as the list holds it. Its id and stripePriceId are read from here, the displayed
   * fields from the form made of it.
   */
  product: CommerceProduct
  onEdit: () => void
  /**
   * Asks the parent to read the catalog again. It is not called when the host declines a deletion
   * or when a request fails.
   */
  onChanged: () => void
}

/** One product of the catalog, with what can be done to it. */
export function ProductRow({ product, onEdit, onChanged }: ProductRowProps) {
  const t = useTranslation()
  // The row takes its values from the same conversion as the editor, so both show the same values
  // for fields that the record lacks. What is left in terms covers the active state and the
  // recurring interval. The interval is passed to priceText only for a recurring product, so one
  // left over from earlier does not show up in the price.
  const { name, image, type, price, compareAtPrice, currency, category, ...terms } = productFormOf(product)
  const amount = formatMoney(price, currency)
  // Gives the product its price at Stripe. Once the list is read again and the product carries a
  // stripePriceId, the button gives way to the badge.
  const sync = useAction(
    async () => {
      const { data } = await commerceApi.syncProductStripe(product._id)
      // An answer without a price id still counts as a success; the text then reads "Price:
      // created" in place of the id.
      toast.success(t('Synced to Stripe (Price: {price})', { price: data?.stripePriceId ?? t('created') }))
      onChanged()
    },
    { failed: t('Stripe sync failed') },
  )
  const remove = useAction(async () => {
    // Declining ends the action without an error and before any request, which is why the success
    // message is shown by hand further down and not for every normal end.
    if (!(await confirmDeletion(t, name))) return
    // Any failure of the request is replaced by one plain message, with the original kept as its
    // cause. The throw also skips the success message and the reading of the list, so the row
    // stays.
    await commerceApi.deleteProduct(product._id).catch((cause: unknown) => {
      throw new Error(text('Failed to delete'), { cause })
    })
    toast.success(t('Product deleted'))
    onChanged()
  })
  return (
    <li className="flex flex-wrap items-center gap-x-4 gap-y-2 p-4">
      <ProductPicture image={image} className={cn('size-14', !terms.isActive && 'opacity-50')} />
      <div className="min-w-48 flex-1">
        <div className="flex flex-wrap items-center gap-x-2 gap-y-1">
          <h3 className="line-clamp-2 font-semibold wrap-anywhere">{name}</h3>
          <Badge variant="outline">
            {t(PRODUCT_TYPE_OPTIONS.find(({ value }) => value === type)?.label ?? type)}
          </Badge>
          {!terms.isActive && <Badge variant="warning">{t('Inactive')}</Badge>}
          {product.stripePriceId && (
            <Badge variant="success">
              <Check aria-hidden /> Stripe
            </Badge>
          )}
        </div>
        <p className="mt-1 flex flex-wrap gap-x-2 text-sm text-muted-foreground tabular-nums">
          <span className="font-medium text-foreground">
            {priceText(t, amount, terms.isRecurring ? terms.recurringInterval : undefined)}
          </span>
          {compareAtPrice && <s>{formatMoney(compareAtPrice, currency)}</s>}
          {category && <span className="wrap-anywhere">{`· ${category}`}</span>}
        </p>
      </div>
      <div className="ml-auto flex items-center gap-1">
        {!product.stripePriceId && (
          <Button variant="ghost" size="sm" disabled={sync.isBusy} onClick={() => void sync.run()}>
            <RefreshCw aria-hidden className={cn(sync.isBusy && 'animate-spin')} />
            {t('Sync to Stripe')}
          </Button>
        )}
        <Button variant="ghost" size="icon" aria-label={t('Edit {name}', { name })} onClick={onEdit}>
          <Pencil aria-hidden />
        </Button>
        <Button
          variant="ghost"
          size="icon"
          className="hover:text-destructive"
          aria-label={t('Delete {name}', { name })}
          onClick={() => void remove.run()}
        >
          <Trash2 aria-hidden />
        </Button>
      </div>
    </li>
  )
}
