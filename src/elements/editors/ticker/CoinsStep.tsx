/*
 * Lets the user pick the coins a ticker follows, from a grid of known and custom coins or by
 * typing an id. The component owns no selection: the parent passes coins and customCoins in, and
 * each action reports the changed lists through onChange. Only the text being typed is local
 * state. A custom coin can be unpicked in the grid and stay on offer, or be removed through its
 * chip, which takes it out of both lists.
 */
import { Check, Plus, X } from 'lucide-react'
import { type FormEvent, useState } from 'react'
import { Button } from '@/components/ui/Button'
import { Field } from '@/components/ui/Field'
import { Input } from '@/components/ui/Input'
import {
  CRYPTO_COINS,
  isKnownCryptoCoin,
  tickerCoinDisplay,
  tickerCoinIds,
} from '@/elements/records/cryptoTicker'
import { CoinIcon } from '@/elements/stage/ticker/coinParts'
import { useTranslation } from '@/lib/language/translate'
import { EditorSection } from '../shared/controls'

/** The chosen coins, and the custom ones that are offered whether chosen or not. */
export interface CoinChoice {
  coins: string[]
  customCoins: string[]
}

/**
 * One toggle button of the grid. The pressed state carries the choice for assistive technology and
 * also drives the highlight classes, so the check mark is hidden from screen readers.
 */
function CoinCard({ id, isChosen, onClick }: { id: string; isChosen: boolean; onClick: () => void }) {
  const t = useTranslation()
  const coin = tickerCoinDisplay(id)
  // Decides both the test id prefix and the second line, where a coin outside the known list is
  // marked as custom.
  const isKnown = isKnownCryptoCoin(id)
  return (
    <button
      type="button"
      aria-pressed={isChosen}
      data-testid={`${isKnown ? 'crypto-coin' : 'crypto-custom-coin'}-${id}`}
      className="focus-ring flex items-center gap-3 rounded-xl border bg-field px-3 py-2 text-left transition-colors hover:bg-accent/60 aria-pressed:border-highlight/70 aria-pressed:bg-primary/15"
      onClick={onClick}
    >
      <CoinIcon coin={coin} />
      <span className="min-w-0 flex-1 *:block *:truncate">
        <span className="text-sm font-semibold">{coin.symbol}</span>
        <span className="text-xs text-muted-foreground">
          {isKnown ? coin.name : t('{name} (custom)', { name: t(coin.name) })}
        </span>
      </span>
      {isChosen && <Check aria-hidden className="size-4 shrink-0 text-highlight" />}
    </button>
  )
}

/**
 * Keeps the typed text to itself until it is submitted, so half-typed ids never enter the ticker.
 */
function CustomCoinField({ onAdd }: { onAdd: (id: string) => void }) {
  const t = useTranslation()
  const [typed, setTyped] = useState('')
  const add = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load a page, losing the draft.
    event.preventDefault()
    // The text is wrapped as a one-coin ticker so that tickerCoinIds reads it by the same rules as
    // a ticker's own coins. If no id comes back, nothing is added, and the field is cleared all
    // the same.
    tickerCoinIds({ coins: [typed] }).forEach(onAdd)
    setTyped('')
  }
  // A real form lets Enter add the coin. While the text is blank the submit button is disabled,
  // which stops Enter as well.
  return (
    <form onSubmit={add}>
      <Field label={t('Add a custom coin or Ethereum token')}>
        {(field) => (
          <div className="flex gap-2">
            <Input
              {...field}
              value={typed}
              spellCheck={false}
              placeholder={t('CoinGecko ID or 0x contract address')}
              onChange={(event) => setTyped(event.target.value)}
            />
            <Button type="submit" variant="outline" disabled={!typed.trim()}>
              <Plus aria-hidden />
              {t('Add')}
            </Button>
          </div>
        )}
      </Field>
    </form>
  )
}

export function CoinsStep({
  coins,
  customCoins,
  onChange,
}: CoinChoice & { onChange: (choice: Partial<CoinChoice>) => void }) {
  const t = useTranslation()
  // The Set drops a repeat and keeps the first position, so adding b to [a, b] gives [a, b], and
  // adding c puts it last.
  const plus = (ids: string[], id: string) => [...new Set([...ids, id])]
  const minus = (ids: string[], id: string) => ids.filter((other) => other !== id)
  // Chooses the coin, and lists it as custom only if it is not a known one. The grid joins both
  // lists and uses ids as keys, so a known coin in customCoins would appear twice under one key.
  const add = (id: string) =>
    onChange({
      coins: plus(coins, id),
      customCoins: isKnownCryptoCoin(id) ? customCoins : plus(customCoins, id),
    })
  // Takes the coin out of both lists, so its card disappears too. A click on the card sends coins
  // alone: with coins [a, x] and custom [x], it leaves [a] and [x], and x can be picked again.
  const remove = (id: string) => onChange({ coins: minus(coins, id), customCoins: minus(customCoins, id) })
  // The chips cover custom coins that are chosen at the moment, as known coins are easy to find in
  // the grid. With none chosen the list has no children, and empty:hidden removes its gap.
  return (
    <EditorSection title={t('Tap coins to add them ({count} selected)', { count: coins.length })}>
      <div className="grid grid-cols-2 gap-2">
        {[...CRYPTO_COINS.map(({ id }) => id), ...customCoins].map((id) => (
          <CoinCard
            key={id}
            id={id}
            isChosen={coins.includes(id)}
            onClick={() => (coins.includes(id) ? onChange({ coins: minus(coins, id) }) : add(id))}
          />
        ))}
      </div>
      <CustomCoinField onAdd={add} />
      <ul className="flex flex-wrap gap-2 empty:hidden">
        {customCoins
          .filter((id) => coins.includes(id))
          .map((id) => (
            <li
              key={id}
              className="flex max-w-full items-center rounded-full bg-muted pl-3 font-mono text-xs"
            >
              <span className="truncate">{id}</span>
              <Button
                size="icon"
                variant="ghost"
                className="size-8 rounded-full"
                aria-label={t('Remove {name}', { name: id })}
                onClick={() => remove(id)}
              >
                <X aria-hidden />
              </Button>
            </li>
          ))}
      </ul>
    </EditorSection>
  )
}
