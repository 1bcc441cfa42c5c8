/*
 * Shows a visited customer's elements as a grid of cards that can be searched by name and narrowed
 * to one folder. The raw records arrive as props and become view items when the list changes; the
 * typed text and the chosen folder are local state, and the visible cards are worked out from all
 * three on every render. Nothing is fetched or saved here, and the add button is permanently
 * disabled.
 */
import { Layers, Plus } from 'lucide-react'
import { type CSSProperties, useMemo, useState } from 'react'
import { type AnyRecord, idText, textOf } from '@protocol/fields'
import { Button } from '@/components/ui/Button'
import { PageHeader } from '@/components/ui/PageHeader'
import { SearchField } from '@/components/ui/SearchField'
import { CARD_GRID, ElementLibraryCard } from '@/elements/console/items/ElementLibraryCard'
import { type ElementViewItem, toViewItem } from '@/elements/console/state/viewItems'
import { ELEMENT_THEME_PALETTES } from '@/elements/records/common/kindCatalog'
import { useTranslation } from '@/lib/language/translate'
import { matchesSearch } from '@/lib/matchesSearch'
import { AdminSelect } from '../kit/controls'
import { AdminEmptyState } from '../kit/states'

/**
 * The palette's two colours are set as CSS variables on the screen's root element, so whatever is
 * drawn inside it can read them. The cast is needed because CSSProperties has no custom properties
 * in its type.
 */
const { a, b } = ELEMENT_THEME_PALETTES.purple
const ACCENTS = { '--accent-from': a, '--accent-to': b } as CSSProperties

interface ElementsScreenProps {
  elements: readonly AnyRecord[]
  folders: readonly AnyRecord[]
}

/** A customer's element library, on its own cards. */
export function AccountViewElementsScreen({ elements, folders }: ElementsScreenProps) {
  const t = useTranslation()
  const [typed, setTyped] = useState('')
  // An empty string stands for all folders. It is also the value of the first option, so choosing
  // that option switches the folder test off.
  const [folderId, setFolderId] = useState('')
  const items = useMemo(() => (elements as ElementViewItem['raw'][]).map(toViewItem), [elements])
  // Both tests must pass. The folder is compared strictly, so an element's folder_id has to be the
  // very string that idText gave the option.
  const shown = items.filter(
    ({ raw }) => (!folderId || raw.folder_id === folderId) && matchesSearch(typed, textOf(raw.name)),
  )
  return (
    <div className="flex flex-col gap-4" style={ACCENTS}>
      <PageHeader
        icon={Layers}
        title={t('Elements Library')}
        actions={
          <Button disabled>
            <Plus aria-hidden />
            {t('Add Element')}
          </Button>
        }
      />
      <div className="grid grid-cols-1 gap-2 sm:grid-cols-[minmax(0,1fr)_13rem]">
        <SearchField placeholder={t('Search elements')} value={typed} onChange={setTyped} />
        <AdminSelect
          aria-label={t('Filter by folder')}
          value={folderId}
          onChange={setFolderId}
          options={[
            ['', t('All folders')],
            ...folders.map(({ id, name }) => [idText(id), textOf(name)] as const),
          ]}
        />
      </div>
      {shown.length === 0 ? (
        <AdminEmptyState
          icon={Layers}
          label={typed.trim() || folderId ? t('No matching elements') : t('No elements yet')}
        />
      ) : (
        <div className={CARD_GRID}>
          {shown.map((item) => (
            <ElementLibraryCard key={item.id} el={item} />
          ))}
        </div>
      )}
    </div>
  )
}
