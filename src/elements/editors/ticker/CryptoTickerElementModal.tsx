/*
 * Edits a crypto ticker in two steps, choosing coins and then choosing how they are displayed. The
 * draft in useElementDraft is the ticker plus customCoins, a list that serves the coin picker; the
 * modal splits that list off before the draft reaches the preview or the save. Edits come back as
 * patches, and buildTickerPayload turns the result into what is stored. A ticker without coins
 * gets a hint in place of its preview and an error on saving.
 */
import { LayoutGrid, List, MoveHorizontal, TrendingUp } from 'lucide-react'
import { TextField } from '@/components/ui/TextField'
import {
  buildTickerPayload,
  clampTickerRefreshSeconds,
  isKnownCryptoCoin,
  readTicker,
  TICKER_REFRESH_MAX_SECONDS,
  TICKER_REFRESH_MIN_SECONDS,
  type TickerDraft,
} from '@/elements/records/cryptoTicker'
import CryptoTickerOverlay from '@/elements/stage/ticker/CryptoTickerOverlay'
import { text, useTranslation } from '@/lib/language/translate'
import type { ElementEditorProps } from '../router/ElementEditorProps'
import {
  ElementOptionCard,
  EditorSection,
  NumberField,
  SettingSliderRow,
  SettingToggleRow,
} from '../shared/controls'
import { previewProps } from '../shared/previewProps'
import { translateLabels } from '../shared/translateLabels'
import { useElementDraft } from '../shared/useElementDraft'
import { ElementWizardShell } from '../wizard/ElementWizardShell'
import { CoinsStep } from './CoinsStep'

const STEPS = [
  { id: 'coins', label: text('Coins'), description: text('Choose the coins to follow') },
  { id: 'display', label: text('Display'), description: text('Choose how it looks') },
]
/**
 * The values are stored as display_style and are also the keys of SAMPLE_COINS, so a new style
 * needs an entry in both.
 */
const STYLES = [
  {
    value: 'scrolling',
    icon: MoveHorizontal,
    label: text('Scrolling'),
    description: text('A band along the bottom'),
  },
  {
    value: 'grid',
    icon: LayoutGrid,
    label: text('Grid'),
    description: text('A card with a tile for each coin'),
  },
  { value: 'list', icon: List, label: text('List'), description: text('A card with a row for each coin') },
] as const
/**
 * How many coins the preview shows for each style, at most. A longer selection is cut to fit the
 * preview box, never in the draft.
 */
const SAMPLE_COINS = { scrolling: 6, grid: 4, list: 5 }

/**
 * Each control patches its own field. Scroll speed is offered for the scrolling style alone, but
 * picking another style does not patch it, so the setting is still there on return.
 */
function DisplayStep({
  draft,
  patch,
}: {
  draft: TickerDraft
  patch: (fields: Partial<TickerDraft>) => void
}) {
  const t = useTranslation()
  // The refresh time passes through clampTickerRefreshSeconds on every change, so the draft holds
  // the clamped number and not the one typed. The help text names the minimum from the same
  // constants module, which keeps the words and the rule together.
  return (
    <>
      <TextField
        label={t('Element name (optional)')}
        placeholder={t('e.g., Live Crypto Prices')}
        maxLength={100}
        value={draft.name}
        onChange={(name) => patch({ name })}
      />
      <EditorSection title={t('Display style')}>
        <div className="grid gap-2">
          {translateLabels(t, STYLES).map(({ value, ...card }) => (
            <ElementOptionCard
              key={value}
              {...card}
              testId={`crypto-display-style-${value}`}
              active={value === draft.display_style}
              onClick={() => patch({ display_style: value })}
            />
          ))}
        </div>
      </EditorSection>
      {draft.display_style === 'scrolling' && (
        <div>
          <SettingSliderRow
            label={t('Scroll speed')}
            unit="%"
            min={20}
            max={100}
            value={draft.scroll_speed}
            onChange={(scroll_speed) => patch({ scroll_speed })}
          />
          <p className="mt-1 flex justify-between text-xs text-muted-foreground">
            <span>{t('Slow')}</span>
            <span>{t('Fast')}</span>
          </p>
        </div>
      )}
      <NumberField
        label={t('Update prices every')}
        help={t(
          "Minimum {count} seconds. Faster polling hits the price feed's rate limit and makes updates slower, not faster.",
          { count: TICKER_REFRESH_MIN_SECONDS },
        )}
        unit={t('seconds')}
        max={TICKER_REFRESH_MAX_SECONDS}
        step={5}
        value={draft.update_frequency}
        onChange={(seconds) => patch({ update_frequency: clampTickerRefreshSeconds(seconds) })}
      />
      <div className="grid gap-2">
        <SettingToggleRow
          label={t('Show coin icons')}
          description={t('Display crypto logos')}
          checked={draft.show_icons}
          onCheckedChange={(show_icons) => patch({ show_icons })}
        />
        <SettingToggleRow
          label={t('Show 24h change')}
          description={t('Brand color for gains, red for drops')}
          checked={draft.show_24h_change}
          onCheckedChange={(show_24h_change) => patch({ show_24h_change })}
        />
      </div>
    </>
  )
}

/**
 * Draws the real overlay with a shortened copy of the draft, so a change of style or toggle shows
 * at once. The count under it uses the full selection.
 */
function TickerPreview({ draft }: { draft: TickerDraft }) {
  const t = useTranslation()
  const { coins, display_style: style } = draft
  // The overlay would have nothing to draw, so the user is told what to do. The hook above must
  // stay before this early return, since hooks have to run in the same order on every render.
  if (coins.length === 0)
    return (
      <p className="grid size-full place-items-center text-sm text-muted-foreground">
        {t('Pick some coins to see the ticker')}
      </p>
    )
  // With ten coins and the grid style, the overlay gets the first four while the line below still
  // says ten. The position is overridden for the preview only, and slice copies, so the draft's
  // list is untouched.
  const sample = { ...draft, coins: coins.slice(0, SAMPLE_COINS[style]), position: 'top' }
  // The box is relative so that an absolutely positioned overlay is placed inside it, and its
  // height follows the style: a low band for scrolling, a tall area for the two card styles.
  return (
    <div className="flex size-full flex-col justify-center gap-2 py-4 text-center text-xs text-muted-foreground">
      <h3 className="text-sm font-semibold text-foreground">{t('Ticker Preview')}</h3>
      <div
        data-testid={`crypto-ticker-preview-${style}`}
        className={`relative text-left ${style === 'scrolling' ? 'my-4 h-11' : 'h-96 min-h-0'}`}
      >
        <CryptoTickerOverlay {...previewProps('crypto_ticker', sample)} />
      </div>
      <p>{t('Sample layout only. Live prices load on stage.')}</p>
      <p>
        {coins.length === 1 ? t('1 coin selected') : t('{count} coins selected', { count: coins.length })}
      </p>
    </div>
  )
}

/**
 * Rebuilds the custom list from the chosen coins, because it is not passed to the save. A custom
 * coin that was unpicked before saving is thus no longer offered when the ticker is opened again.
 */
function readDraft(value: unknown) {
  const ticker = readTicker(value)
  return { ...ticker, customCoins: ticker.coins.filter((id) => !isKnownCryptoCoin(id)) }
}

/** Creates or edits a crypto ticker. */
export default function CryptoTickerElementModal(props: ElementEditorProps) {
  const t = useTranslation()
  // No brand kit function is passed to the hook here.
  const editor = useElementDraft(props, {
    read: readDraft,
    // Runs the ticker through the same builder as the save, with its own name replaced, and keeps
    // just the name that results. This way the derived name follows one set of rules.
    nameFor: (ticker) => buildTickerPayload({ ...ticker, name: '' }).name,
  })
  // From here on draft is a plain ticker. CoinsStep gets customCoins separately, and its patches
  // can still change both lists because editor.patch works on the full draft.
  const { customCoins, ...draft } = editor.draft
  const hasCoins = draft.coins.length > 0
  // canProceed checks for coins on the first step only and is true on the second, so onSave checks
  // again and sets an error instead of saving an empty ticker. The save handler comes after the
  // spread of editor.shell, so it wins over one in there.
  return (
    <ElementWizardShell
      {...editor.shell}
      title={editor.isEditing ? t('Edit Crypto Ticker') : t('Create Crypto Ticker')}
      icon={TrendingUp}
      accentColor="#f7931a"
      steps={translateLabels(t, STEPS)}
      canProceed={editor.step > 0 || hasCoins}
      preview={<TickerPreview draft={draft} />}
      previewMode="raw"
      onSave={() =>
        hasCoins
          ? editor.save(buildTickerPayload(draft))
          : editor.setError(text('Please select at least one cryptocurrency'))
      }
    >
      {editor.step === 0 ? (
        <CoinsStep coins={draft.coins} customCoins={customCoins} onChange={editor.patch} />
      ) : (
        <DisplayStep draft={draft} patch={editor.patch} />
      )}
    </ElementWizardShell>
  )
}
