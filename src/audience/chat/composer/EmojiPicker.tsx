/*
 * Shows a grid of emojis and hands the sign of a clicked one to onSelect; closing the picker is
 * left to its owner. While the search field is blank, a row of tabs chooses the category. A search
 * hides the tabs and looks through all categories, and the chosen one comes back when the field is
 * cleared.
 */
import { useState } from 'react'
import { Input } from '@/components/ui/Input'
import { useTranslation } from '@/lib/language/translate'
import { EMOJI_CATEGORIES, searchEmojis } from './emojiCatalog'

/** Emojis by category or by search. */
export function EmojiPicker({ onSelect }: { onSelect: (emoji: string) => void }) {
  const t = useTranslation()
  const [typed, setTyped] = useState('')
  // Holds the category object itself, so the tabs can find the pressed one by identity.
  const [chosen, setChosen] = useState(EMOJI_CATEGORIES[0])
  // Spaces alone count as no search. The field keeps the untrimmed text, or the space between two
  // words would vanish as it is typed.
  const query = typed.trim()
  const emojis = query ? searchEmojis(query) : chosen.emojis
  // The paragraph at the end stays in the page even when it is empty, because screen readers
  // announce a change in a live region reliably only when the region was there before.
  return (
    <div className="flex h-72 flex-col gap-2">
      <Input
        type="search"
        aria-label={t('Search emojis')}
        placeholder={t('Search emoji...')}
        autoCorrect="off"
        autoCapitalize="off"
        spellCheck={false}
        value={typed}
        className="shrink-0"
        onChange={({ target }) => setTyped(target.value)}
      />
      {!query && (
        <div className="flex shrink-0 border-b">
          {EMOJI_CATEGORIES.map((category) => (
            <button
              key={category.name}
              type="button"
              aria-label={t(category.name)}
              aria-pressed={category === chosen}
              title={t(category.name)}
              className="focus-ring -mb-px h-9 flex-1 rounded-t-md border-b-2 border-transparent text-base opacity-60 grayscale transition hover:opacity-100 aria-pressed:border-primary aria-pressed:opacity-100 aria-pressed:grayscale-0"
              onClick={() => setChosen(category)}
            >
              {category.emojis[0]?.sign}
            </button>
          ))}
        </div>
      )}
      <div className="grid min-h-0 grid-cols-8 overflow-y-auto">
        {emojis.map(({ sign }) => (
          <button
            key={sign}
            type="button"
            className="aspect-square rounded-lg text-xl outline-none hover:bg-accent focus-visible:bg-accent focus-visible:inset-ring-2 focus-visible:inset-ring-ring"
            onClick={() => onSelect(sign)}
          >
            {sign}
          </button>
        ))}
      </div>
      <p
        aria-live="polite"
        className="m-auto text-center text-sm text-muted-foreground wrap-anywhere empty:sr-only"
      >
        {emojis.length === 0 && t('No emojis found for “{query}”', { query })}
      </p>
    </div>
  )
}
