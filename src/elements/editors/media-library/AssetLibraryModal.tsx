/*
 * Shows the uploaded files in a dialog where one can be searched for, filtered, uploaded, deleted
 * or picked. `useAssetLibrary` supplies the list and the upload and remove actions, while the
 * dialog holds the search, kind, folder and view. Filtering happens here on the loaded list, and
 * the result goes as children into `AssetShelf`, which explains an empty shelf by the state of the
 * request. Picking a file hands it to `onSelect` and then closes the dialog.
 */
import { Folder, FolderOpen, LayoutGrid, List, Upload, WifiOff } from 'lucide-react'
import { useState, type ReactNode } from 'react'
import type { AnyRecord } from '@protocol/fields'
import { LoaderScene } from '@/components/loading/LoaderScene'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Dialog, DialogContent, DialogDescription, DialogHeader, DialogTitle } from '@/components/ui/Dialog'
import { EmptyState } from '@/components/ui/EmptyState'
import { SearchField } from '@/components/ui/SearchField'
import { Spinner } from '@/components/ui/Spinner'
import { text, useTranslation } from '@/lib/language/translate'
import { matchesSearch } from '@/lib/matchesSearch'
import { useFileChooser } from '../shared/files/useFileChooser'
import { AssetCell, AssetRow } from './AssetItems'
import { ACCEPTED_ASSETS, type Asset, type AssetKind } from './assets'
import { useAssetLibrary } from './useAssetLibrary'

/**
 * `null` stands for no filter, the same value that `kind` holds when every kind is shown.
 */
const KIND_TABS = [
  [null, text('All')],
  ['image', text('Images')],
  ['video', text('Videos')],
  ['audio', text('Audio')],
  ['document', text('Docs')],
] as const

/**
 * Keeps each item component with the list classes that suit it. Both components take the same
 * props and render an `li`, so the dialog can switch views without other changes.
 */
const VIEWS = {
  grid: {
    label: text('Grid view'),
    Icon: LayoutGrid,
    Item: AssetCell,
    list: 'grid grid-cols-2 gap-3 md:grid-cols-4',
  },
  list: { label: text('List view'), Icon: List, Item: AssetRow, list: 'flex flex-col' },
} as const

/**
 * The look of a chosen button hangs on `aria-pressed`, so what is seen and what a screen reader
 * says cannot drift apart.
 */
const CHOICE_CLASSES = 'text-muted-foreground aria-pressed:bg-primary/15 aria-pressed:text-foreground'

/**
 * Lists the folders found in the assets, as there is no separate list of them. It gets all loaded
 * assets and not the filtered ones, so a search does not make folders vanish.
 */
function FolderColumn({
  assets,
  chosen,
  onChoose,
}: {
  assets: readonly Asset[]
  chosen: string | null
  onChoose: (folder: string | null) => void
}) {
  const t = useTranslation()
  // The set drops repeats and the filter drops files without a folder. Folders 'Logos', null,
  // 'Logos' leave just 'Logos', and the `null` put in front below becomes "All Assets".
  const folders = new Set(assets.map(({ folder }) => folder).filter(Boolean))
  return (
    <nav
      aria-label={t('Folders')}
      className="flex shrink-0 gap-0.5 overflow-auto p-3 max-sm:border-b max-sm:py-1 sm:w-48 sm:flex-col sm:border-r"
    >
      <p className="px-3 py-1.5 text-xs font-medium text-muted-foreground max-sm:hidden">{t('Folders')}</p>
      {[null, ...folders].map((folder) => (
        <Button
          key={folder}
          variant="ghost"
          aria-pressed={folder === chosen}
          className={`justify-start px-3 ${CHOICE_CLASSES}`}
          onClick={() => onChoose(folder)}
        >
          <Folder aria-hidden />
          <span className="truncate">{folder ?? t('All Assets')}</span>
        </Button>
      ))}
    </nav>
  )
}

/** The files, or why there are none to show. */
function AssetShelf({
  library: { list, isUploading },
  children,
}: {
  library: ReturnType<typeof useAssetLibrary>
  children: ReactNode
}) {
  const t = useTranslation()
  // Tells a first load that failed from a refresh that failed while earlier files are still there.
  const holdsFiles = !!list.data?.length
  // Used by the warning and by the full-page error. One needs files and the other needs none, so
  // the button never shows twice.
  const retry = (
    <Button variant="outline" size="sm" disabled={list.isFetching} onClick={() => void list.refetch()}>
      {list.isFetching ? t('Retrying…') : t('Retry')}
    </Button>
  )
  // Runs when no file passes the filters. The order of the checks matters: loading comes before
  // the verdict that nothing was found, and during an upload the notice above says enough.
  const withoutFiles = () => {
    if (list.isPending) return <LoaderScene label={t('Loading your library…')} />
    if (isUploading) return null
    // Also covers files that are there but filtered out: even after a failed refresh, a search
    // without a match is no connection error.
    if (!list.isError || holdsFiles)
      return (
        <EmptyState
          icon={FolderOpen}
          title={t('No assets found')}
          message={t('Upload some files to get started')}
          className="my-auto"
        />
      )
    return (
      <EmptyState
        icon={WifiOff}
        title={t("We couldn't load your library")}
        message={t('Check your connection or sign in again, then retry.')}
        className="my-auto"
      >
        {retry}
      </EmptyState>
    )
  }
  // `children` is `false` when no file is left to show, and that is what brings in `withoutFiles`.
  // An empty list element would be truthy and leave the shelf blank.
  return (
    <div className="flex min-w-0 flex-1 flex-col gap-3 overflow-y-auto p-4">
      {isUploading && (
        <p role="status" className="flex items-center gap-2 rounded-lg bg-primary/10 px-3.5 py-3 text-sm">
          <Spinner />
          {t('Uploading...')}
        </p>
      )}
      {list.isError && holdsFiles && (
        <Alert severity="warning" action={retry}>
          {t("We couldn't refresh your library. Showing the files loaded last time.")}
        </Alert>
      )}
      {children || withoutFiles()}
    </div>
  )
}

export interface AssetLibraryModalProps {
  filterType?: AssetKind | null
  /** Gets the asset with its address in `file_url`, `fileUrl` and `url`; the dialog then closes. */
  onSelect: (asset: AnyRecord) => void
  /**
   * Must make the parent unmount the dialog, because `open` is fixed to true below.
   */
  onClose: () => void
}

/** The account's uploaded files, to pick one from. It is open while it is mounted. */
export default function AssetLibraryModal({ filterType = null, onSelect, onClose }: AssetLibraryModalProps) {
  const t = useTranslation()
  const library = useAssetLibrary(filterType)
  const [search, setSearch] = useState('')
  // The filter only picks the tab to start on. The user may move to another, and a later change of
  // `filterType` does not move the tab.
  const [kind, setKind] = useState(filterType)
  const [folder, setFolder] = useState<string | null>(null)
  const [view, setView] = useState<keyof typeof VIEWS>('grid')
  // Decides which files the chooser offers. With a filter of `image`, the "All" tab still offers
  // images and the "Videos" tab offers videos; without a filter, "All" accepts everything.
  const acceptedKind = kind ?? filterType
  // New files go into the folder being viewed, or get `null` as their folder under "All Assets".
  const chooser = useFileChooser(
    { accept: acceptedKind ? ACCEPTED_ASSETS[acceptedKind] : '*', multiple: true },
    (files) => void library.upload(files, folder),
  )

  const assets = library.list.data ?? []
  // A file must pass all three tests. A `null` kind or folder skips its test.
  const shown = assets.filter(
    (asset) =>
      (!kind || asset.kind === kind) &&
      (!folder || asset.folder === folder) &&
      matchesSearch(search, asset.name),
  )
  // The addresses come after the spread, so they win over fields of the same name in the record.
  // `onSelect` runs before `onClose`, so the caller has the file before the dialog goes away.
  const choose = ({ record, url }: Asset) => {
    onSelect({ ...record, file_url: url, fileUrl: url, url })
    onClose()
  }
  const { Item, list } = VIEWS[view]
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent className="flex h-[85dvh] max-w-5xl flex-col gap-0 overflow-hidden p-0">
        <div className="flex flex-col gap-3 border-b p-4 sm:px-6 sm:pt-5 sm:pb-3">
          <DialogHeader className="gap-0.5">
            <DialogTitle>{t('Asset Library')}</DialogTitle>
            <DialogDescription>{t('Browse and manage your media files')}</DialogDescription>
          </DialogHeader>
          <div className="flex gap-2">
            <SearchField
              className="flex-1"
              placeholder={t('Search assets...')}
              value={search}
              onChange={setSearch}
            />
            {chooser.input}
            <Button disabled={library.isUploading} onClick={chooser.open}>
              <Upload aria-hidden />
              {t('Upload')}
            </Button>
          </div>
          <div className="flex flex-wrap items-center gap-0.5">
            {KIND_TABS.map(([tab, label]) => (
              <Button
                key={tab}
                variant="ghost"
                size="sm"
                aria-pressed={tab === kind}
                className={CHOICE_CLASSES}
                onClick={() => setKind(tab)}
              >
                {t(label)}
              </Button>
            ))}
            <span className="flex-1" />
            {Object.entries(VIEWS).map(([name, { label, Icon }]) => (
              <Button
                key={name}
                variant="ghost"
                size="icon"
                aria-label={t(label)}
                aria-pressed={name === view}
                className={`max-sm:hidden ${CHOICE_CLASSES}`}
                onClick={() => setView(name as typeof view)}
              >
                <Icon aria-hidden />
              </Button>
            ))}
          </div>
        </div>
        <div className="flex min-h-0 flex-1 max-sm:flex-col">
          <FolderColumn assets={assets} chosen={folder} onChoose={setFolder} />
          <AssetShelf library={library}>
            {shown.length > 0 && (
              <ul className={list}>
                {shown.map((asset) => (
                  <Item
                    key={asset.id}
                    asset={asset}
                    onChoose={choose}
                    onDelete={() => void library.remove(asset)}
                  />
                ))}
              </ul>
            )}
          </AssetShelf>
        </div>
      </DialogContent>
    </Dialog>
  )
}
