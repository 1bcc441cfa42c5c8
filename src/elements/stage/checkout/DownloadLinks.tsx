import { useTranslation } from '@/lib/language/translate'
import { safeLink } from '@/lib/safety/safeLink'
import type { OrderedItem, PublicOrder } from '../../records/selling/commerce'

export interface DownloadLink {
  name: string
  url: string
}

/** The files that the digital lines of a paid order come with. */
export const downloadsOfItems = (items: readonly OrderedItem[]): DownloadLink[] =>
  items.flatMap(({ name, type, download_url: url }) => (type === 'digital' && url ? [{ name, url }] : []))

/** The files of the items, and the file without a name that the checkout gives to every buyer. */
export const downloadsOfOrder = ({ items, downloadUrl }: PublicOrder): DownloadLink[] => [
  ...downloadsOfItems(items),
  ...(downloadUrl ? [{ name: '', url: downloadUrl }] : []),
]

/** A buyer's downloads; nothing when there are none. */
export function DownloadLinks({ links }: { links: readonly DownloadLink[] }) {
  const t = useTranslation()
  if (links.length === 0) return null
  return (
    <div className="flex w-full flex-col gap-2 text-left text-sm">
      <p className="text-muted-foreground">{t('Download your products:')}</p>
      {links.map(({ name, url }, index) => (
        <a
          key={index}
          href={safeLink(url) ?? undefined}
          target="_blank"
          rel="noopener noreferrer"
          className="focus-ring rounded-lg border border-input bg-field px-3 py-2.5 font-medium text-foreground transition-colors wrap-anywhere hover:bg-accent"
        >
          {`📥 ${name || t('Your purchase')}`}
        </a>
      ))}
    </div>
  )
}
