/*
 * Shows one product's pictures and turns the host's actions into changes of that list. The list
 * itself belongs to the parent: uploading, adding an address, choosing the primary picture and
 * removing one all go out as functions through `onChange`, to be applied to the list held at that
 * moment. A picture's address is its identity here, as the list key and as the value by which it
 * is found. A chosen file is checked, then uploaded, and joins the list once its address is known.
 */
import { Upload, X } from 'lucide-react'
import { useState } from 'react'
import { useAction } from '@/components/actions/useAction'
import { Button } from '@/components/ui/Button'
import { ErrorText } from '@/components/ui/ErrorText'
import { Input } from '@/components/ui/Input'
import { Spinner } from '@/components/ui/Spinner'
import { uploadFile } from '@/lib/api/integrations/uploads'
import { text, useTranslation } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import type { ProductImage } from '../../records/showcase/showcaseProduct'
import { ProductPicture } from '../../selling/ProductPicture'
import { EditorSection } from '../shared/controls'
import { useFileChooser } from '../shared/files/useFileChooser'
import {
  checkProductImage,
  PRODUCT_IMAGE_TYPES,
  SHOWCASE_IMAGE_LIMIT,
  withImage,
  withPrimary,
} from './showcaseDraft'

/** Checks and uploads a picture; returns its address, or fails in words for the host. */
async function uploadShowcaseProductImage(file: File): Promise<string> {
  // The fault is thrown, so a refused file reaches the host the same way as a failed upload: as
  // the message of an `Error`. No request is made for it.
  const fault = checkProductImage(file)
  if (fault) throw new Error(fault)
  try {
    const { file_url: address } = await uploadFile({ file })
    // Thrown inside the `try` on purpose: an answer without an address is logged and reworded
    // below just like a failed request.
    if (!address) throw new Error('The answer names no file.')
    return address
  } catch (cause) {
    logger.error('Failed to upload product image:', cause)
    throw new Error(text('Image upload failed. Try again.'), { cause })
  }
}

interface ProductImagesProps {
  images: readonly ProductImage[]
  /** The product's position, from 1. */
  number: number
  /** Gets a function, since an upload may end after other changes and after the form has closed. */
  onChange: (change: (images: ProductImage[]) => ProductImage[]) => void
}

/** The pictures of one product. */
export function ProductImages({ images, number, onChange }: ProductImagesProps) {
  const t = useTranslation()
  const [address, setAddress] = useState('')
  // A rejected upload skips `onChange`, so the list stays as it was and the message appears under
  // the buttons.
  const upload = useAction(
    async (file: File) => {
      const url = await uploadShowcaseProductImage(file)
      onChange((held) => withImage(held, url, file.name))
    },
    { showsErrorInPlace: true },
  )
  // `join()` puts commas between the types, the form that `accept` expects. That attribute merely
  // guides the file dialog, so the type is checked again before the upload. The guard on `file`
  // covers a choice that holds no file.
  const chooser = useFileChooser(
    { accept: PRODUCT_IMAGE_TYPES.join() },
    ([file]) => file && void upload.run(file),
  )
  // Disables both ways of adding. `withImage` tests the limit again, since an upload begun with
  // five pictures can end after a sixth was added by address; the list then stays at six.
  const isFull = images.length >= SHOWCASE_IMAGE_LIMIT
  const addAddress = () => {
    // Trimming comes first, so that an address pasted with spaces still counts as a duplicate of
    // the same one without them. A typed address has no file name to serve as alternative text,
    // hence the empty string.
    onChange((held) => withImage(held, address.trim(), ''))
    setAddress('')
  }
  return (
    <EditorSection
      title={t('Images ({count}/{limit})', { count: images.length, limit: SHOWCASE_IMAGE_LIMIT })}
      description={t(
        'JPG, PNG, GIF up to 5 MB. Square 1200 x 1200 recommended; any aspect works, and the full image is shown by default (change under Display > Image Fit).',
      )}
    >
      <ul className="flex flex-wrap gap-3 empty:hidden">
        {images.map(({ url, isPrimary }) => (
          <li key={url} className="relative flex flex-col gap-1">
            <ProductPicture image={url} className="size-20" />
            <Button
              size="sm"
              variant={isPrimary ? 'default' : 'ghost'}
              aria-pressed={isPrimary}
              onClick={() => onChange((held) => withPrimary(held, url))}
            >
              {t('Primary')}
            </Button>
            <Button
              variant="outline"
              size="icon"
              className="absolute -top-2 -right-2 size-7 rounded-full bg-popover"
              aria-label={t('Remove product image')}
              onClick={() => onChange((held) => withPrimary(held.filter((image) => image.url !== url)))}
            >
              <X aria-hidden className="size-3.5" />
            </Button>
          </li>
        ))}
      </ul>
      <div className="flex flex-wrap gap-2">
        {chooser.input}
        <Button
          variant="outline"
          title={t('Upload product image for Product {number}', { number })}
          disabled={upload.isBusy || isFull}
          onClick={chooser.open}
        >
          {upload.isBusy ? <Spinner /> : <Upload aria-hidden />}
          {upload.isBusy ? t('Uploading...') : t('Upload image')}
        </Button>
        <Input
          aria-label={t('Image URL')}
          placeholder="https://example.com/product.jpg"
          inputMode="url"
          className="w-auto min-w-40 flex-1"
          value={address}
          onChange={({ target }) => setAddress(target.value)}
        />
        <Button variant="outline" disabled={!address.trim() || isFull} onClick={addAddress}>
          {t('Add')}
        </Button>
      </div>
      {upload.error && <ErrorText role="alert">{upload.error}</ErrorText>}
    </EditorSection>
  )
}
