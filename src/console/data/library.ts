import { textOf } from '@protocol/fields'
import { useQuery, type QueryKey } from '@tanstack/react-query'
import { apiClient } from '@/lib/api/apiClient'
import type { EntityClient, EntityRecord } from '@/lib/api/entityClient'
import { canonicalElementKind } from '@/lib/elements/elementKinds'
import { translate } from '@/lib/language/translate'
import type { Workspace } from '../access/WorkspaceProvider'
import { CONSOLE_QUERY_RULES, type ConsoleClient } from './consoleClient'

/** The Studio and the editors read and refresh these entries too. */
const BRAND_KITS_KEY = ['brandKits']
const ELEMENTS_KEY = ['elements']
const FOLDERS_KEY = ['elementFolders']

const { BrandKit, Element, ElementFolder } = apiClient.entities

const withCanonicalKind = (element: EntityRecord): EntityRecord => ({
  ...element,
  type: canonicalElementKind(textOf(element.type)),
})

/** The workspace's brand kits. */
export const useBrandKits = () =>
  useQuery({ ...CONSOLE_QUERY_RULES, queryKey: BRAND_KITS_KEY, queryFn: () => BrandKit.list() })

/** The workspace's stage elements. */
export const useElements = () =>
  useQuery({
    ...CONSOLE_QUERY_RULES,
    queryKey: ELEMENTS_KEY,
    queryFn: async () => (await Element.list()).map(withCanonicalKind),
  })

/** The folders in which the elements are filed. */
export const useElementFolders = () =>
  useQuery({ ...CONSOLE_QUERY_RULES, queryKey: FOLDERS_KEY, queryFn: () => ElementFolder.list() })

const operationsOn = (client: ConsoleClient, entity: EntityClient, key: QueryKey) => ({
  create: (values: object) => client.change(key, () => entity.create(values)),
  update: (id: string, values: object) => client.change(key, () => entity.update(id, values)),
  remove: (id: string) => client.change(key, () => entity.delete(id)),
  /** One update after another; a failure leaves the earlier ones in place. */
  reorder: (places: readonly { id: string; order: number }[]) =>
    client.change(key, async () => {
      for (const { id, order } of places) await entity.update(id, { order })
    }),
})

/** What the screens of elements, folders and brand kits can do. */
export function libraryOperations({ client }: Pick<Workspace, 'client'>) {
  const elements = operationsOn(client, Element, ELEMENTS_KEY)
  const { create, update, remove } = operationsOn(client, BrandKit, BRAND_KITS_KEY)
  return {
    folders: operationsOn(client, ElementFolder, FOLDERS_KEY),
    elements: {
      ...elements,
      duplicate: ({ id: _id, _id: _storeId, ...element }: EntityRecord) =>
        elements.create({ ...element, name: translate('{name} (Copy)', { name: textOf(element.name) }) }),
      move: (id: string, folderId: string | null) => elements.update(id, { folder_id: folderId }),
      toggleFavorite: (id: string, isFavorite: boolean) => elements.update(id, { is_favorite: !isFavorite }),
    },
    brandKits: { create, update, remove },
  }
}
