/*
 * Lets an agency pick, upload, see and remove its logo and its icon inside the branding form. A
 * picked file runs through one shared upload action, which checks it, sends it and writes the
 * returned address into the form group; each slot then draws whatever the group holds. As both
 * slots share that action, the kind tried last decides which of them shows the spinner, the error
 * or the success line. The hook's result has to be passed to the slots together with the same
 * group it was made from.
 */
import { Upload, X } from 'lucide-react'
import { type ReactNode, useRef, useState } from 'react'
import { useAction } from '@/components/actions/useAction'
import { ErrorText } from '@/components/ui/ErrorText'
import { Spinner } from '@/components/ui/Spinner'
import { type BrandAssetKind, validateAgencyBrandAsset } from '@/lib/agency/agencyBrand'
import { agencyApi } from '@/lib/api/resources/agencyApi'
import { brandAssetAddress } from '@/lib/branding/brandAssetAddress'
import { text, useTranslation } from '@/lib/language/translate'
import type { SettingsGroup } from '../../shell/formParts'
import { AgencyButton, SuccessLine, TwoLines } from '../../shell/pageParts'
import type { BrandForm } from './brandForm'

/**
 * Ties each kind to its form field and wording. The literal field names let one slot component
 * index the form's values and changes for either kind.
 */
const SLOTS = {
  logo: {
    field: 'logoUrl',
    accept: '.png,.jpg,.jpeg,.gif,.webp,.svg',
    uploaded: text('Company logo uploaded.'),
    remove: text('Remove company logo'),
  },
  favicon: {
    field: 'faviconUrl',
    accept: '.png,.jpg,.jpeg,.gif,.webp,.svg,.ico',
    uploaded: text('Company icon uploaded.'),
    remove: text('Remove company icon'),
  },
} as const

/** Uploads one logo or icon at a time. Its address goes into the form, and is stored with the next save. */
export function useBrandUpload(group: SettingsGroup<BrandForm>) {
  const t = useTranslation()
  const [lastKind, setLastKind] = useState<BrandAssetKind | null>(null)
  const action = useAction(
    async (file: File, kind: BrandAssetKind) => {
      // Set before the check, so that a file refused by it already has its slot and the error
      // appears there.
      setLastKind(kind)
      const fault = validateAgencyBrandAsset(file, kind)
      // Thrown rather than returned, so a refused file and a failed upload reach the slot the same
      // way, through the action's error.
      if (fault) throw new Error(fault)
      const { url } = await agencyApi.uploadBrandAsset(file, kind)
      // An empty address must not reach the form, where '' is what the remove button writes.
      if (!url) throw new Error(text('Upload succeeded but no asset URL was returned.'))
      group.edit({ [SLOTS[kind].field]: url })
    },
    { showsErrorInPlace: true, failed: t('Asset upload failed.') },
  )
  return { ...action, lastKind }
}

interface SlotsProps {
  group: SettingsGroup<BrandForm>
  upload: ReturnType<typeof useBrandUpload>
}

function Slot({ kind, group, upload, children }: SlotsProps & { kind: BrandAssetKind; children: ReactNode }) {
  const t = useTranslation()
  const picker = useRef<HTMLInputElement>(null)
  const { field, accept, uploaded, remove } = SLOTS[kind]
  const isLast = upload.lastKind === kind
  // False for '' as well as for no change, so removing a picture doesn't bring up the success
  // line.
  const isUnsaved = Boolean(group.changes[field])
  return (
    <div className="relative flex flex-col gap-2">
      <input
        ref={picker}
        hidden
        type="file"
        name={field}
        accept={accept}
        onChange={({ target }) => {
          const file = target.files?.[0]
          // Browsers fire no change event when the same file is picked twice, so the input is
          // emptied to allow a retry. The file has to be read first, since emptying the input also
          // empties its list.
          target.value = ''
          if (file) void upload.run(file, kind)
        }}
      />
      <button
        type="button"
        disabled={upload.isBusy}
        className="focus-ring flex h-24 items-center justify-center gap-3 rounded-xl border border-dashed border-input px-6 text-left text-sm transition-colors hover:bg-muted disabled:opacity-60"
        onClick={() => picker.current?.click()}
      >
        {isLast && upload.isBusy ? <Spinner /> : children}
      </button>
      {group.values[field] && (
        <AgencyButton
          variant="ghost"
          size="icon"
          icon={X}
          className="absolute top-0.5 right-0.5"
          aria-label={t(remove)}
          onClick={() => {
            // The error is shared, so this also takes away one shown under the other slot.
            upload.clearError()
            group.edit({ [field]: '' })
          }}
        />
      )}
      {isLast && upload.error && <ErrorText role="alert">{upload.error}</ErrorText>}
      {isLast && isUnsaved && !upload.error && !upload.isBusy && <SuccessLine>{t(uploaded)}</SuccessLine>}
    </div>
  )
}

/** Logo and icon; what became of a file is said under its slot. */
export function BrandAssetSlots(props: SlotsProps) {
  const t = useTranslation()
  const { companyName, logoUrl, faviconUrl } = props.group.values
  const symbol = <Upload aria-hidden className="size-5 shrink-0 text-muted-foreground" />
  return (
    <>
      <Slot kind="logo" {...props}>
        {logoUrl ? (
          <img
            src={brandAssetAddress(logoUrl)}
            alt={t('{name} logo', { name: companyName || t('Company') })}
            className="h-14 min-w-0 object-contain"
          />
        ) : (
          <>
            {symbol}
            <TwoLines first={t('Upload company logo')} />
          </>
        )}
      </Slot>
      <Slot kind="favicon" {...props}>
        {faviconUrl ? (
          <img src={brandAssetAddress(faviconUrl)} alt="" className="size-8 shrink-0 object-contain" />
        ) : (
          symbol
        )}
        <TwoLines
          first={t('Company Icon (Favicon)')}
          second={t('Square image. PNG or ICO recommended. Max 500KB')}
        />
      </Slot>
    </>
  )
}
