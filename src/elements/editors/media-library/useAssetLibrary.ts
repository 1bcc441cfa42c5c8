/*
 * Reads the account's asset records through a query and offers upload and deletion against the
 * same API entity. Raw records become assets through readAsset on the way out, and assetRecordOf
 * builds the record of a new file on the way in. A successful upload or deletion ends in reload,
 * which refreshes the lists. A failed request ends in a toast and not in a rejected promise, so
 * callers have nothing to catch.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import type { AnyRecord } from '@protocol/fields'
import { apiClient } from '@/lib/api/apiClient'
import { uploadFile } from '@/lib/api/integrations/uploads'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { translateErrorMessage } from '@/lib/language/errorText'
import { text, translate } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import { assetRecordOf, readAsset, type Asset, type AssetKind } from './assets'

const client = apiClient.entities.AssetLibrary

/**
 * Falls back to the general sentence when the translated reason is empty. The trim removes the
 * space that an empty note leaves at the end.
 */
function reportFailure(title: string, error: unknown, note = ''): void {
  const reason = translateErrorMessage(translate, error instanceof Error ? error.message : '')
  toast.error(title, { description: `${reason || translate('Please try again.')} ${note}`.trim() })
}

const confirmDeletion = ({ name }: Asset) =>
  confirmDialog({
    title: name ? text('Delete this item?') : text('Delete this asset?'),
    description: text('This file will be permanently removed from your Asset Library.'),
    subject: name,
    badge: text('Asset library'),
    confirmLabel: text('Delete asset'),
    cancelLabel: text('Keep asset'),
    tone: 'danger',
    icon: 'trash',
  })

/** The account's files, or those of one kind, and what can be done to them. */
export function useAssetLibrary(filterType: AssetKind | null) {
  const queryClient = useQueryClient()
  const [isUploading, setUploading] = useState(false)
  const list = useQuery({
    queryKey: ['assetLibrary', filterType ?? 'all'],
    queryFn: () => (filterType ? client.filter<AnyRecord>({ type: filterType }) : client.list<AnyRecord>()),
    // Runs on the cached records, so the cache keeps them as the API returned them.
    select: (records) => records.map(readAsset),
    refetchOnMount: 'always',
  })
  // The key is a prefix: it matches 'all' as well as 'image' or 'video', so lists under other
  // filters go stale too.
  const reload = () => void queryClient.invalidateQueries({ queryKey: ['assetLibrary'] })

  /** One after the other; the first failure ends the run. */
  async function upload(files: readonly File[], folder: string | null): Promise<void> {
    setUploading(true)
    for (const [index, file] of files.entries()) {
      try {
        // The file goes first because its record needs the returned address.
        const { file_url: url } = await uploadFile({ file })
        await client.create(assetRecordOf(file, url, folder))
        reload()
      } catch (error) {
        // With files a, b and c and a failure at b, slice(2) leaves "c" for the note. After a
        // failure at the last file the note stays empty.
        const names = files
          .slice(index + 1)
          .map(({ name }) => name)
          .join(', ')
        reportFailure(
          translate('Couldn’t upload {name}', { name: file.name }),
          error,
          names && translate('Not uploaded either: {names}', { names }),
        )
        // Leaves the loop and not the function, so the uploading flag is still cleared below.
        break
      }
    }
    setUploading(false)
  }

  async function remove(asset: Asset): Promise<void> {
    if (!(await confirmDeletion(asset))) return
    await client.delete(asset.id).then(reload, (error: unknown) => {
      reportFailure(translate('Couldn’t delete {name}', { name: asset.name || translate('Untitled') }), error)
    })
  }

  return { list, isUploading, upload, remove }
}
