/*
 * Draws the first step of the leaderboard wizard: the name, the title and the source of the rows,
 * followed by the fields that belong to that source. `SOURCE_FIELDS` maps the draft's
 * `data_source` to a component, so picking another card swaps the fields below it. Changes go back
 * through `patch`, and picking a source patches `data_source` alone, so entries or an address
 * typed for one source remain in the draft while another is tried.
 */
import { Coins, Globe, ListOrdered, Plus } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { TextField } from '@/components/ui/TextField'
import { text, useTranslation } from '@/lib/language/translate'
import {
  LEADERBOARD_MAX_REFRESH_SECONDS,
  LEADERBOARD_MIN_REFRESH_SECONDS,
  type LeaderboardEntry,
  type LeaderboardPayload,
} from '../../records/leaderboard'
import { EditorSection, NumberField, OptionCardGroup } from '../shared/controls'
import { EntryCard } from '../shared/EntryCard'
import { translateLabels } from '../shared/translateLabels'
import type { ElementDraft } from '../shared/useElementDraft'

type Editor = ElementDraft<LeaderboardPayload>

/**
 * Shown as help under the address and nothing more; changing it does not change how an answer is
 * read. It is passed into the sentence as a parameter, so its braces stay out of the text to
 * translate.
 */
const ANSWER_SHAPE = '[{ "name", "score", "avatar", "change" }]'
/**
 * Each added row starts as this same object, so it must never be changed in place. Edits copy it
 * first. The rows offer no input for `change`, so it stays 0 for entries added here.
 */
const NEW_ENTRY: LeaderboardEntry = { name: '', score: 0, avatar: '', change: 0 }

/**
 * Each `value` needs a partner in `SOURCE_FIELDS`. A disabled source is still listed, and still
 * has its partner, so a draft that already holds it can be drawn.
 */
const SOURCES = [
  {
    value: 'manual',
    icon: ListOrdered,
    label: text('Manual Entry'),
    description: text('Add entries by hand'),
    disabled: false,
  },
  {
    value: 'api',
    icon: Globe,
    label: text('API Endpoint'),
    description: text('Fetch from a URL'),
    disabled: false,
  },
  {
    value: 'halvo_tokens',
    icon: Coins,
    label: text('Halvo Digital Rewards'),
    description: text('Provider required'),
    disabled: true,
  },
] as const

/**
 * Edits the rows typed by hand. Adding, editing and the actions of `EntryCard` all end in
 * `setEntries`, which replaces the whole array in the draft and never alters the old one.
 */
function ManualEntries({ draft: { manual_entries: entries }, patch }: Editor) {
  const t = useTranslation()
  const setEntries = (manual_entries: LeaderboardEntry[]) => patch({ manual_entries })
  const add = (
    <Button variant="outline" size="sm" onClick={() => setEntries([...entries, NEW_ENTRY])}>
      <Plus aria-hidden />
      {t('Add Entry')}
    </Button>
  )
  return (
    <EditorSection title={t('Manual Entries')} action={add}>
      {entries.length === 0 && (
        <p className="rounded-xl border border-dashed p-6 text-center text-sm text-muted-foreground">
          {t('No entries yet. Click "Add Entry" to get started.')}
        </p>
      )}
      {entries.map((entry, index) => {
        // `with` returns a copy of the array with one place replaced. Typing a name in the second
        // of three rows builds a new object at index 1 and keeps the objects at 0 and 2. The index
        // comes from the `map`, so it is always in range, which `with` requires.
        const change = (fields: Partial<LeaderboardEntry>) =>
          setEntries(entries.with(index, { ...entry, ...fields }))
        // Entries carry no id, so the index is the key: React ties a card to its place and not to
        // its entry. State kept inside a card would stay behind if the entries changed places.
        return (
          <EntryCard
            key={index}
            entries={entries}
            index={index}
            title={`#${index + 1}`}
            onChange={setEntries}
          >
            <div className="grid grid-cols-[2fr_1fr] gap-3">
              <TextField label={t('Name')} value={entry.name} onChange={(name) => change({ name })} />
              <NumberField label={t('Score')} value={entry.score} onChange={(score) => change({ score })} />
            </div>
            <TextField
              label={t('Avatar URL (optional)')}
              inputMode="url"
              value={entry.avatar}
              onChange={(avatar) => change({ avatar })}
            />
          </EntryCard>
        )
      })}
    </EditorSection>
  )
}

/**
 * The limits for the refresh time come from the leaderboard record, so the field is not a second
 * place to keep them.
 */
function AddressFields({ draft, patch }: Editor) {
  const t = useTranslation()
  return (
    <>
      <TextField
        label={t('API URL')}
        inputMode="url"
        placeholder="https://api.example.com/leaderboard"
        help={t('API should return: {shape}', { shape: ANSWER_SHAPE })}
        value={draft.api_url}
        onChange={(api_url) => patch({ api_url })}
      />
      <NumberField
        label={t('Update Frequency (seconds)')}
        min={LEADERBOARD_MIN_REFRESH_SECONDS}
        max={LEADERBOARD_MAX_REFRESH_SECONDS}
        value={draft.update_frequency}
        onChange={(update_frequency) => patch({ update_frequency })}
      />
    </>
  )
}

function RewardsNotice() {
  const t = useTranslation()
  return (
    <div className="rounded-xl border bg-muted/40 p-3.5">
      <h3 className="text-sm font-semibold">{t('Halvo Digital Rewards Leaderboard')}</h3>
      <p className="mt-1 text-xs text-muted-foreground">
        {t('This source requires a digital rewards provider before it can be saved or shown in a session.')}
      </p>
    </div>
  )
}

/**
 * Has a component for every source. A `data_source` without one would give `undefined` below, and
 * React throws when asked to render that.
 */
const SOURCE_FIELDS = { manual: ManualEntries, api: AddressFields, halvo_tokens: RewardsNotice }

/** Names a leaderboard and says where its rows come from. */
export function SourceStep(editor: Editor) {
  const t = useTranslation()
  const { draft, patch } = editor
  // Takes a capital letter because JSX reads a lowercase tag as an HTML element.
  const SourceFields = SOURCE_FIELDS[draft.data_source]
  return (
    <>
      <TextField
        label={t('Element Name')}
        placeholder={t('e.g., Top Digital Rewards Holders')}
        maxLength={100}
        value={draft.name}
        onChange={(name) => patch({ name })}
      />
      <TextField
        label={t('Display Title')}
        placeholder={t('e.g., Leaderboard')}
        value={draft.title}
        onChange={(title) => patch({ title })}
      />
      <OptionCardGroup
        label={t('Data Source')}
        value={draft.data_source}
        options={translateLabels(t, SOURCES)}
        onChange={(data_source) => patch({ data_source })}
      />
      <SourceFields {...editor} />
    </>
  )
}
