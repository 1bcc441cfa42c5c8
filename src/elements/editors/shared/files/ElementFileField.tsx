/*
 * Lets an editor get an element's file by upload, from the media library or by web address.
 * ElementFileField draws one hidden file chooser and hands its opener to the drop zone, the card
 * and `ways`; a chosen or dropped file goes to `upload.upload`. A library pick leaves through
 * `onLibraryPick`, and a typed address through `address.check`. The resulting file isn't held
 * here: the caller keeps it and draws it with `card`. With neither library nor address, the tabs
 * fall away.
 */
import { FolderOpen, UploadCloud } from 'lucide-react'
import { useState, type ComponentProps, type ReactNode } from 'react'
import { FailedToOpen } from '@/components/parts/FailedToOpen'
import { PartBoundary } from '@/components/parts/PartBoundary'
import { Button } from '@/components/ui/Button'
import { ErrorText } from '@/components/ui/ErrorText'
import { Input } from '@/components/ui/Input'
import { Spinner } from '@/components/ui/Spinner'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/components/ui/Tabs'
import { translateErrorMessage, type RawErrorMessage } from '@/lib/language/errorText'
import { useTranslation } from '@/lib/language/translate'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { pickedFileOf, type AssetKind } from '../../media-library/assets'
import { webAddressFault, type PickedFile } from './mediaFiles'
import { useFileChooser } from './useFileChooser'
import type { FileUpload } from './useFileUpload'

const AssetLibraryModal = lazyPage(() => import('../../media-library/AssetLibraryModal'))

export type FileSource = 'upload' | 'library' | 'url'

interface AddressSource {
  placeholder: string
  help?: string
  initial?: string
  /**
   * Gets a well-formed web address. Takes it into the draft and returns null, or returns what is
   * wrong.
   */
  check: (address: string) => Promise<RawErrorMessage>
}

export interface ElementFileFieldProps {
  upload: FileUpload
  uploadLabel: string
  uploadHint?: ReactNode
  /** Stands under "Uploading...". */
  busyHint?: string
  /** Offers the media library. */
  library?: { kind: AssetKind; description: string }
  /** Offers an address field. */
  address?: AddressSource
  /** The open tab, where the editor wants to know it. */
  source?: FileSource
  /**
   * Pass it together with `source`. With `source` alone the open tab stays fixed, and with this
   * alone the field stays on its own starting tab, 'upload'.
   */
  onSourceChange?: (source: FileSource) => void
  onLibraryPick?: (file: PickedFile) => void
  /** Draws the chosen file, or nothing while there is none; `replace` opens the file chooser. */
  card?: (replace: () => void) => ReactNode
  /** Instead of tabs: what stands above the card or the upload zone. `choose` opens the file chooser. */
  ways?: (choose: () => void) => ReactNode
  /** The name of the file chooser. */
  chooserLabel?: string
}

/**
 * The other button props, such as `disabled` and the drag handlers, pass through to the button.
 * `className` is set after them, so a caller's own would be overridden.
 */
function LargeButton({
  icon,
  label,
  hint,
  children,
  ...button
}: ComponentProps<'button'> & { icon: ReactNode; label: string; hint?: ReactNode }) {
  return (
    <button
      type="button"
      {...button}
      className="focus-ring flex min-h-40 w-full flex-col items-center justify-center gap-1 rounded-xl border border-dashed border-input bg-field px-6 py-6 text-center transition-colors enabled:hover:border-highlight/70 enabled:hover:bg-primary/10 data-dropping:border-highlight data-dropping:bg-primary/15"
    >
      <span className="mb-2 grid size-11 place-items-center rounded-xl bg-primary/15 text-highlight [&_svg]:size-5">
        {icon}
      </span>
      <span className="text-sm font-semibold">{label}</span>
      {hint && <span className="text-xs whitespace-pre-line text-muted-foreground">{hint}</span>}
      {children}
    </button>
  )
}

function DropZone({
  upload,
  uploadLabel,
  uploadHint,
  busyHint,
  onChoose,
}: ElementFileFieldProps & { onChoose: () => void }) {
  const t = useTranslation()
  // Handed on as true or undefined, because `data-dropping="false"` would still put the attribute
  // on the button, and the `data-dropping:` styles go by its presence.
  const [isDropping, setDropping] = useState(false)
  // This branch has no click or drop handlers, so a second file can't be started from here while
  // one is on its way.
  if (upload.isUploading) {
    // The width is an estimate by `useFileUpload`, not bytes sent: it starts at 8%, goes to 19%
    // and 28% in the next steps, and stops at 92% until the upload ends.
    return (
      <LargeButton disabled icon={<Spinner />} label={t('Uploading...')} hint={busyHint}>
        <span className="mt-2 h-1.5 w-48 overflow-hidden rounded-full bg-control/40">
          <span
            className="block h-full rounded-full bg-highlight transition-[width] duration-300"
            style={{ width: `${upload.progress}%` }}
          />
        </span>
      </LargeButton>
    )
  }
  return (
    <LargeButton
      icon={<UploadCloud aria-hidden />}
      label={uploadLabel}
      hint={uploadHint}
      data-dropping={isDropping || undefined}
      onClick={onChoose}
      onDragLeave={() => setDropping(false)}
      onDragOver={(event) => {
        // Without this the browser refuses the drop, and `onDrop` never fires.
        event.preventDefault()
        setDropping(true)
      }}
      onDrop={(event) => {
        // Keeps the browser from opening the dropped file itself.
        event.preventDefault()
        setDropping(false)
        // Only the first file counts. Dropped text or a link gives undefined here, which `upload`
        // ignores. A drop bypasses the chooser's `accept` filter, so the type check inside
        // `upload` is what turns a wrong file down.
        void upload.upload(event.dataTransfer.files[0])
      }}
    />
  )
}

function AddressField({ placeholder, help, initial = '', check }: AddressSource) {
  const t = useTranslation()
  const [typed, setTyped] = useState(initial)
  const [taken, setTaken] = useState(initial)
  const [isChecking, setChecking] = useState(false)
  const [error, setError] = useState<RawErrorMessage>(null)
  if (initial !== taken) {
    setTaken(initial)
    if (!initial) setTyped('')
  }
  const address = typed.trim()
  const validate = async () => {
    // The Validate button is disabled in both cases, but the Enter key reaches this function
    // regardless.
    if (!address || isChecking) return
    setChecking(true)
    setError(null)
    try {
      // The form of the address is judged first, so `check` runs only for a well-formed one: 'abc'
      // ends with the message for an invalid URL. Null from both leaves no error.
      setError(webAddressFault(address) ?? (await check(address)))
    } finally {
      // Runs even when `check` rejects; otherwise the button would stay disabled and Enter would
      // do nothing.
      setChecking(false)
    }
  }
  return (
    <div className="flex flex-col gap-2">
      <div className="flex gap-2">
        <Input
          inputMode="url"
          aria-label="URL"
          aria-invalid={!!error}
          placeholder={placeholder}
          value={typed}
          onKeyDown={({ key }) => key === 'Enter' && void validate()}
          onChange={(event) => {
            setTyped(event.target.value)
            setError(null)
          }}
        />
        <Button
          type="button"
          variant="outline"
          disabled={!address || isChecking}
          aria-busy={isChecking}
          onClick={() => void validate()}
        >
          {isChecking && <Spinner />}
          {t('Validate')}
        </Button>
      </div>
      {help && <p className="text-xs text-muted-foreground">{help}</p>}
      {error && <ErrorText>{translateErrorMessage(t, error)}</ErrorText>}
    </div>
  )
}

interface LibraryOpenerProps {
  kind: AssetKind
  onPick?: (file: PickedFile) => void
  /** Draws the button that opens the media library. */
  children: (open: () => void) => ReactNode
}

/** A button that opens the media library. */
export function LibraryOpener({ kind, onPick, children }: LibraryOpenerProps) {
  // The library is mounted only while this is true. A pick doesn't reset it: the library closes
  // when it calls `onClose`, or when the notice of a failed opening calls `onSaid`.
  const [isOpen, setOpen] = useState(false)
  const close = () => setOpen(false)
  return (
    <>
      {children(() => setOpen(true))}
      {isOpen && (
        <PartBoundary id="media-library" failed={<FailedToOpen isInForm onSaid={close} />}>
          <AssetLibraryModal
            filterType={kind}
            onSelect={(asset) => onPick?.(pickedFileOf(asset))}
            onClose={close}
          />
        </PartBoundary>
      )}
    </>
  )
}

/** The file of an element: uploaded, picked from the media library or named by its address. */
export function ElementFileField(props: ElementFileFieldProps) {
  const { upload, library, address } = props
  const t = useTranslation()
  const [ownSource, setOwnSource] = useState<FileSource>('upload')
  // The caller's `source` wins over the field's own state, so the same tabs work with or without
  // an editor that tracks them.
  const { source = ownSource, onSourceChange = setOwnSource } = props
  // The spread supplies `accept`; `multiple` is not set, so one file comes back. An empty choice
  // gives undefined, which `upload` ignores.
  const chooser = useFileChooser(
    { ...upload, label: props.chooserLabel },
    ([file]) => void upload.upload(file),
  )
  // Withheld during an upload, so that replacing a file brings back the drop zone with its
  // progress bar in place of the old card.
  const card = upload.isUploading ? null : props.card?.(chooser.open)
  const uploadTab = card || <DropZone {...props} onChoose={chooser.open} />

  // `ways` is drawn only in this branch; with tabs it has no effect.
  if (!library && !address)
    return (
      <div>
        {chooser.input}
        {props.ways?.(chooser.open)}
        {uploadTab}
      </div>
    )
  // The file input stands outside the tab panels, so the card's `replace` can reach it from
  // whichever tab is open. Below the panels the card is drawn only for the other two tabs, since
  // the upload tab already contains it.
  return (
    <Tabs
      value={source}
      onValueChange={(tab) => onSourceChange(tab as FileSource)}
      className="flex flex-col gap-3"
    >
      {chooser.input}
      <TabsList className="w-full *:flex-1">
        <TabsTrigger value="upload">{t('Upload')}</TabsTrigger>
        {library && <TabsTrigger value="library">{t('Library')}</TabsTrigger>}
        {address && <TabsTrigger value="url">URL</TabsTrigger>}
      </TabsList>
      <TabsContent value="upload" className="mt-0">
        {uploadTab}
      </TabsContent>
      <TabsContent value="library" className="mt-0">
        {library && (
          <LibraryOpener kind={library.kind} onPick={props.onLibraryPick}>
            {(open) => (
              <LargeButton
                icon={<FolderOpen aria-hidden />}
                label={t('Browse Asset Library')}
                hint={library.description}
                onClick={open}
              />
            )}
          </LibraryOpener>
        )}
      </TabsContent>
      <TabsContent value="url" className="mt-0">
        {address && <AddressField {...address} />}
      </TabsContent>
      {source !== 'upload' && card}
    </Tabs>
  )
}
