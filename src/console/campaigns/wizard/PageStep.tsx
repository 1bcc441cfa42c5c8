/*
 * Edits the look and the content of a campaign's page within the wizard. Every control reads from
 * the shared form values and writes back through the same setter, so nothing is kept here. The
 * three content lists are described by one table, which gives the form field, the labels and the
 * blank entry, and a single component draws each of them. The layout buttons preview themselves in
 * the colors of the brand kit chosen below them.
 */
import { Plus } from 'lucide-react'
import { type AnyRecord, firstText, textOf } from '@protocol/fields'
import { Button } from '@/components/ui/Button'
import { TextField } from '@/components/ui/TextField'
import { ImageField } from '@/dashboard/schedule/fields/ImageField'
import { type Choice, OptionalChoiceField, NoteField } from '@/dashboard/schedule/fields/inputs'
import { EditorSection } from '@/elements/editors/shared/controls'
import { EntryCard } from '@/elements/editors/shared/EntryCard'
import { text, useTranslation } from '@/lib/language/translate'
import { CAMPAIGN_LANDING_LAYOUTS } from '../record/catalog'
import { LandingLayoutPreview } from './LandingLayoutPreview'
import type { StepProps } from './steps'

/** The lists on a page. The first field of an entry is also its heading. */
const CONTENT_LISTS = [
  {
    name: 'speakers',
    title: text('Speakers'),
    add: text('Add speaker'),
    blank: {},
    fields: { name: text('Name'), title: text('Role'), bio: text('Bio') },
  },
  {
    name: 'social_proof_elements',
    title: text('Testimonials'),
    add: text('Add testimonial'),
    blank: { type: 'testimonial' },
    fields: { author: text('Name'), content: text('Quote') },
  },
  {
    name: 'faq',
    title: text('Frequently asked questions'),
    add: text('Add question'),
    blank: {},
    fields: { question: text('Question'), answer: text('Answer') },
  },
] as const

function ContentList({ list, values, set }: StepProps & { list: (typeof CONTENT_LISTS)[number] }) {
  const t = useTranslation()
  const entries = values[list.name]
  // Replaces the whole list under its form field. The add button, the text fields and the entry
  // cards all change the list through this one function.
  const change = (changed: AnyRecord[]) => set({ [list.name]: changed })
  // The same blank object is appended each time. That works because edits below copy an entry
  // before changing it. A testimonial's type comes from its blank and survives editing through
  // that copy, though no field shows it.
  const add = (
    <Button type="button" variant="outline" size="sm" onClick={() => change([...entries, list.blank])}>
      <Plus aria-hidden />
      {t(list.add)}
    </Button>
  )
  // Entries are keyed by position, so state inside a card would stay with the position when
  // entries move or go; the texts themselves come from the values. An entry with no text in its
  // listed fields is headed by its number, such as "2" for the second.
  return (
    <EditorSection title={t(list.title)} action={add}>
      {entries.map((entry, index) => (
        <EntryCard
          key={index}
          entries={entries}
          index={index}
          title={firstText(entry, ...Object.keys(list.fields)) || String(index + 1)}
          onChange={change}
        >
          {Object.entries(list.fields).map(([field, label]) => (
            <TextField
              autoComplete="off"
              key={field}
              label={t(label)}
              maxLength={600}
              value={textOf(entry[field])}
              onChange={(value) => change(entries.with(index, { ...entry, [field]: value }))}
            />
          ))}
        </EntryCard>
      ))}
    </EditorSection>
  )
}

/** How the page looks and what stands on it. */
export function PageStep({ brandKits, ...step }: StepProps & { brandKits: readonly AnyRecord[] }) {
  const t = useTranslation()
  const { values, set } = step
  // Undefined for the "Default colors" choice, whose id is empty, as long as no kit has an empty
  // id.
  const brandKit = brandKits.find(({ id }) => id === values.brand_kit_id)
  // The agenda is a list in the form but one text in its field. Empty lines are kept on purpose of
  // typing: "Intro" plus a line break becomes ["Intro", ""] and joins back to the same text,
  // whereas dropping the empty item would swallow the break just typed. A cleared field gives
  // [""], not an empty list. The length limit counts the joined text, line breaks included.
  return (
    <>
      <fieldset className="grid grid-cols-2 gap-3 sm:grid-cols-3">
        <legend className="mb-2 text-sm font-medium">{t('Layout')}</legend>
        {CAMPAIGN_LANDING_LAYOUTS.map(({ id, name }) => (
          <button
            key={id}
            type="button"
            aria-pressed={id === values.layout_type}
            onClick={() => set({ layout_type: id })}
            className="focus-ring grid gap-2 rounded-xl border bg-field p-2 text-sm font-medium transition-colors hover:bg-accent/60 aria-pressed:border-highlight/70 aria-pressed:bg-primary/15"
          >
            <LandingLayoutPreview layoutId={id} active={id === values.layout_type} brandKit={brandKit} />
            {t(name)}
          </button>
        ))}
      </fieldset>
      <OptionalChoiceField
        label={t('Brand Kit')}
        value={values.brand_kit_id}
        choices={[
          ['', t('Default colors')],
          ...brandKits.map(({ id, name }): Choice => [textOf(id), textOf(name)]),
        ]}
        onChange={(brand_kit_id) => set({ brand_kit_id })}
      />
      <TextField
        autoComplete="off"
        label={t('Subheadline')}
        help={t('Leave it empty to show the description.')}
        value={values.hero_subheadline}
        onChange={(hero_subheadline) => set({ hero_subheadline })}
      />
      <ImageField
        kind="hero"
        label={t('Hero image')}
        value={values.hero_image_url}
        onChange={(hero_image_url) => set({ hero_image_url })}
      />
      <NoteField
        label={t('Agenda')}
        help={t('One item on each line.')}
        maxLength={4_000}
        value={values.agenda_items.join('\n')}
        onChange={(lines) => set({ agenda_items: lines.split('\n') })}
      />
      {CONTENT_LISTS.map((list) => (
        <ContentList key={list.name} list={list} {...step} />
      ))}
    </>
  )
}
