/*
 * Edits one product, new or existing, in a form that holds its own copy of the fields. Each
 * control sends its change through patch, and submit checks the result before save runs. A new
 * product is sent as typed; for an existing one, change reads the latest record first and lays
 * only the host's edits over it. After a save the list is told first, then the editor closes.
 * Cancel goes through the guard for unsaved work, which a finished save passes by.
 */
import { Upload } from 'lucide-react'
import { type FormEvent, useState } from 'react'
import { useAction } from '@/components/actions/useAction'
import { useSendOnce } from '@/components/actions/useSendOnce'
import { useDeletedRecord } from '@/components/forms/useDeletedRecord'
import { useUnsavedWork } from '@/components/forms/useUnsavedWork'
import { Button } from '@/components/ui/Button'
import { Card, CardTitle } from '@/components/ui/Card'
import { Field } from '@/components/ui/Field'
import { Spinner } from '@/components/ui/Spinner'
import { TextAreaField } from '@/components/ui/TextAreaField'
import { TextField } from '@/components/ui/TextField'
import { SelectField, SettingToggleRow } from '@/elements/editors/shared/controls'
import { RecurringFields } from '@/elements/editors/shared/RecurringFields'
import { type CommerceProduct, type ProductForm, productFormOf } from '@/elements/records/selling/commerce'
import { AmountField, UNREADABLE_AMOUNT } from '@/elements/selling/AmountField'
import { commerceApi } from '@/elements/selling/commerceApi'
import { CURRENCY_OPTIONS, PRODUCT_TYPE_OPTIONS } from '@/elements/selling/productLabels'
import { ProductPicture } from '@/elements/selling/ProductPicture'
import { uploadFile } from '@/lib/api/integrations/uploads'
import { layEditsOver } from '@/lib/forms/layEditsOver'
import { text, useTranslation } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'

interface ImageFieldProps {
  image: string
  isUploading: boolean
  onPick: (file: File) => void
}

/**
 * The real file input lies transparent over the whole dashed box, so a click anywhere on the box
 * opens the file picker. It is disabled during an upload, which keeps a second file from racing
 * the first.
 */
function ImageField({ image, isUploading, onPick }: ImageFieldProps) {
  const t = useTranslation()
  return (
    <Field label={t('Image')} className="col-span-2">
      {(field) => (
        <div className="flex gap-3">
          <ProductPicture image={image} className="size-20" />
          <div className="relative flex flex-1 items-center justify-center gap-2 rounded-xl border border-dashed border-input text-sm text-muted-foreground transition-colors hover:bg-accent/50 has-focus-visible:ring-2 has-focus-visible:ring-ring">
            {isUploading ? <Spinner /> : <Upload aria-hidden className="size-4" />}
            {isUploading ? t('Uploading...') : t('Upload image')}
            <input
              {...field}
              type="file"
              accept="image/*"
              disabled={isUploading}
              className="absolute inset-0 cursor-pointer opacity-0"
              onChange={({ target }) => {
                if (target.files?.[0]) onPick(target.files[0])
                // Emptied after each pick, because a browser fires no change event when the same
                // file is chosen again, for example to retry a failed upload.
                target.value = ''
              }}
            />
          </div>
        </div>
      )}
    </Field>
  )
}

/**
 * Shows the text, type and money fields, each of which patches its own key and leaves the others
 * alone. The two amounts treat emptiness differently: an empty price becomes 0, which submit
 * refuses, while a compare-at price of 0 becomes null, meaning that there is none.
 */
function ProductFields({
  form,
  patch,
}: {
  form: ProductForm
  patch: (fields: Partial<ProductForm>) => void
}) {
  const t = useTranslation()
  const { currency } = form
  const types = PRODUCT_TYPE_OPTIONS.map(({ value, label }) => ({ value, label: t(label) }))
  return (
    <>
      <TextField
        // oxlint-disable-next-line jsx-a11y/no-autofocus -- It also brings the editor into view from a row far below.
        autoFocus
        className="col-span-2 lg:col-span-3"
        label={t('Name *')}
        placeholder={t('Product name')}
        maxLength={200}
        value={form.name}
        onChange={(name) => patch({ name })}
      />
      <SelectField
        className="col-span-2 lg:col-span-1"
        label={t('Type')}
        options={types}
        value={form.type}
        onChange={(type) => patch({ type })}
      />
      <AmountField
        label={t('Price *')}
        currency={currency}
        value={form.price}
        onChange={(price) => patch({ price: price ?? 0 })}
      />
      <AmountField
        label={t('Compare-at Price')}
        currency={currency}
        value={form.compareAtPrice}
        onChange={(price) => patch({ compareAtPrice: price === 0 ? null : price })}
      />
      <SelectField
        className="col-span-2"
        label={t('Currency')}
        options={CURRENCY_OPTIONS}
        value={currency}
        onChange={(chosen) => patch({ currency: chosen })}
      />
      <TextAreaField
        className="col-span-full"
        label={t('Description')}
        placeholder={t('Product description')}
        maxLength={5000}
        value={form.description}
        onChange={(description) => patch({ description })}
      />
      <TextField
        className="col-span-2"
        label={t('Category')}
        placeholder={t('e.g., Courses')}
        maxLength={100}
        value={form.category}
        onChange={(category) => patch({ category })}
      />
      <TextField
        className="col-span-2"
        label={t('Download URL (digital)')}
        placeholder="https://..."
        inputMode="url"
        value={form.downloadUrl}
        onChange={(downloadUrl) => patch({ downloadUrl })}
      />
    </>
  )
}

interface ProductEditorProps {
  /** Missing for a new one. */
  product?: CommerceProduct
  /**
   * Called once the server has accepted the product, before onClose, so the list can be read
   * again.
   */
  onSaved: () => void
  onClose: () => void
}

/** The form of one product. Mount it anew for each: an upload then cannot land on another. */
export function ProductEditor({ product: edited, onSaved, onClose }: ProductEditorProps) {
  const t = useTranslation()
  const { deletedId, find } = useDeletedRecord()
  // When the edited record turns out to be deleted, product becomes undefined and the editor turns
  // into one for a new product: title, button label and save path all switch to creating. The form
  // keeps what was typed, since its state is not reset.
  const product = edited?._id === deletedId ? undefined : edited
  // The fields as they were when the editor was mounted. They must stay the same object for its
  // whole life, as both the check for unsaved work and the merge in change compare against them.
  const [saved] = useState(() => productFormOf(product))
  const [form, setForm] = useState(saved)
  // Compares identity, not content. The form starts as the very object in saved, and each patch
  // makes a new one, so typing a letter and deleting it again still counts as unsaved work.
  const leave = useUnsavedWork(form !== saved)
  const cancel = () => void leave(onClose)
  // Builds on the state held at that moment, not on the form of the last render. An upload that
  // ends late therefore adds its image without undoing words typed in the meantime.
  const patch = (fields: Partial<ProductForm>) => setForm((held) => ({ ...held, ...fields }))
  const upload = useAction(async (file: File) => {
    // A rejected upload is turned into an empty address, so that it and an answer without an
    // address meet in the one check below. The form then keeps its former image.
    const image = await uploadFile({ file }).then(
      ({ file_url }) => file_url,
      () => '',
    )
    if (!image) throw new Error(text('Image upload failed'))
    patch({ image })
  })
  // The key that useSendOnce supplies as a header travels in the body instead, as requestKey.
  const create = useSendOnce(
    'product',
    (fields: ProductForm, headers) =>
      commerceApi.createProduct({ ...fields, requestKey: headers['Idempotency-Key'] }),
    onSaved,
  )
  /** A colleague may have changed other fields since the form was opened, such as the price. */
  async function change(opened: CommerceProduct) {
    // If find gives no data, the product as it was opened stands in for the latest one.
    const { data = opened } = await find(opened._id, commerceApi.getProduct(opened._id))
    const latest = productFormOf(data)
    // Three versions meet here: the latest record, the form and the fields at opening. Say the
    // price was 5 at opening and is 500 by now, and the host changed only the name: the new name
    // is sent along with 500, not with the old 5.
    const fields = layEditsOver(latest, form, saved)
    // The stock count just read goes along, so the server can tell which count this change was
    // based on.
    return commerceApi.updateProduct(opened._id, { ...fields, seenStockCount: latest.stockCount })
  }
  // Warns about the checkouts that the server lists as mixing currencies after this save. An empty
  // list shows nothing; two names are joined into one text, as in "A, B".
  function tellOfMixed(checkouts: readonly string[]) {
    if (checkouts.length === 0) return
    toast.warning(t('{name} can no longer be paid together with the rest', { name: form.name }), {
      description: t(
        'These checkouts also sell products in other currencies: {checkouts}. Change those currencies, too, or sell the products apart.',
        { checkouts: checkouts.join(', ') },
      ),
      duration: 20_000,
    })
  }
  // Creates or changes, depending on whether product is still there. The checkouts in the answer
  // are handed on to onDone, and an answer without that list counts as an empty one.
  const save = useAction(
    async () => {
      const { mixedCheckouts = [] } = await (product ? change(product) : create(form))
      onSaved()
      return mixedCheckouts
    },
    {
      done: product ? t('Product updated') : t('Product created'),
      failed: t('Failed to save product'),
      onDone(mixedCheckouts) {
        tellOfMixed(mixedCheckouts)
        // Closes directly instead of through leave: the form still differs from saved after a
        // save, so the guard would ask about words that are already stored.
        onClose()
      },
    },
  )

  // The form has noValidate, so these checks stand in for the browser's, and the first that fails
  // gives the only message. Unreadable amounts have to be caught before the price check: NaN <= 0
  // is false, so NaN would slip through it. A null compare-at price passes, as Number.isNaN(null)
  // is false.
  function submit(event: FormEvent) {
    event.preventDefault()
    if (upload.isBusy) toast.error(t('Wait for the image upload to finish before saving.'))
    else if (Number.isNaN(form.price) || Number.isNaN(form.compareAtPrice)) toast.error(t(UNREADABLE_AMOUNT))
    else if (!form.name || form.price <= 0) toast.error(t('Name and price are required'))
    else void save.run()
  }

  const saveLabel = product ? t('Save Changes') : t('Create Product')
  return (
    <Card className="border-primary/40 motion-safe:animate-rise">
      <form noValidate onSubmit={submit} className="grid grid-cols-2 gap-4 p-4 sm:p-6 lg:grid-cols-4">
        <div className="col-span-full flex items-center justify-between">
          <CardTitle>{product ? t('Edit Product') : t('New Product')}</CardTitle>
          <Button type="button" variant="ghost" size="sm" onClick={cancel}>
            {t('Cancel')}
          </Button>
        </div>
        <ProductFields form={form} patch={patch} />
        <ImageField image={form.image} isUploading={upload.isBusy} onPick={(file) => void upload.run(file)} />
        <div className="col-span-2 flex flex-col justify-end gap-2">
          <RecurringFields terms={form} patch={patch} />
          <SettingToggleRow
            label={t('Active')}
            checked={form.isActive}
            onCheckedChange={(isActive) => patch({ isActive })}
          />
        </div>
        <div className="col-span-full flex justify-end gap-2 border-t pt-4">
          <Button type="button" variant="outline" onClick={cancel}>
            {t('Cancel')}
          </Button>
          <Button type="submit" disabled={upload.isBusy || save.isBusy}>
            {save.isBusy && <Spinner />}
            {upload.isBusy ? t('Uploading image…') : saveLabel}
          </Button>
        </div>
      </form>
    </Card>
  )
}
