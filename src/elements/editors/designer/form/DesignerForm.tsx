/*
 * Lays out the sections in which a draft is edited and turns the edits into patches of the
 * designer. It holds no state of its own: values are read from the draft and come back changed on
 * the next render. A patch replaces a whole member such as content or design, so a smaller change
 * is first merged into the current one, by setAtPath for content and by patchDesign for design.
 */
import { ChoiceSelect } from '@/components/ui/ChoiceSelect'
import { Input } from '@/components/ui/Input'
import { useTranslation } from '@/lib/language/translate'
import { LIVE_ELEMENT_MOTIONS, LIVE_ELEMENT_STYLES } from '../../../records/designed/liveElementCatalog'
import { PollResultsPanel } from '../../poll/PollResultsPanel'
import { EditorSection } from '../../shared/controls'
import { setAtPath } from '../rules/designerContent'
import type { DraftDesign } from '../rules/designerDraft'
import { DESIGNER_FIELD_SCHEMAS, type DesignerFieldSpec } from '../rules/designerFields'
import type { Designer } from '../useDesigner'
import { SegmentedChoice, StagePositionPicker } from './choices'
import { DesignerField } from './DesignerField'
import { OverridesSection } from './OverridesSection'

function BrandKitSelect({ designer: { draft, kits, patch } }: { designer: Designer }) {
  const t = useTranslation()
  const chosen = draft.kit
  // The id of a chosen kit that the list does not contain, otherwise empty. With kits k1 and k2
  // and a draft that uses k9, it is k9, which then gets a choice of its own; without that the
  // select would have no entry for its value.
  const unlisted = chosen?.id && !kits.some(({ id }) => id === chosen.id) ? chosen.id : ''
  // The default has the empty id, which finds no kit, so picking it sets the draft's kit to null.
  return (
    <ChoiceSelect
      aria-label={t('Brand kit')}
      value={chosen?.id ?? ''}
      choices={[
        ['', t('Halvo default')],
        ...(unlisted ? [[unlisted, chosen?.name || t('Saved kit')] as const] : []),
        ...kits.map(({ id, name }) => [id, name || t('Untitled kit')] as const),
      ]}
      onChange={(picked) => patch({ kit: kits.find(({ id }) => id === picked) ?? null })}
    />
  )
}

function ContentFields({ designer: { type, draft, errors, showErrors, patch } }: { designer: Designer }) {
  // Errors are looked up by the field's full key, the same path that setAtPath writes to. A dotted
  // key such as products.0.price therefore reaches into a nested record and still finds its own
  // message.
  const drawField = (field: DesignerFieldSpec) => (
    <DesignerField
      key={field.key}
      field={field}
      content={draft.content}
      error={errors[field.key]}
      showError={showErrors}
      onChange={(key, value) => patch({ content: setAtPath(draft.content, key, value) })}
    />
  )
  // An entry with a row holds several fields that share one line in equal columns. It has no key
  // of its own, so its place in the schema serves as one.
  return DESIGNER_FIELD_SCHEMAS[type].map((entry, index) =>
    'row' in entry ? (
      <div key={index} className="grid auto-cols-fr grid-flow-col gap-3">
        {entry.row.map(drawField)}
      </div>
    ) : (
      drawField(entry)
    ),
  )
}

/** Everything that can be changed about a card, from top to bottom. */
export function DesignerForm({ designer }: { designer: Designer }) {
  const t = useTranslation()
  const { type, storedId, draft, patch } = designer
  const { preset, motion, zone } = draft.design
  // Spreads the current design first, so that picking a motion keeps the preset, the zone and the
  // overrides. OverridesSection hands over a complete design instead and must not go through here:
  // its reset leaves the overrides out, and a merge would bring them back.
  const patchDesign = (members: Partial<DraftDesign>) => patch({ design: { ...draft.design, ...members } })
  return (
    <div className="flex flex-col divide-y *:p-5">
      <EditorSection title={t('Name')} description={t('For your elements list. Guests never see it.')}>
        <Input
          aria-label={t('Element name')}
          maxLength={120}
          value={draft.name}
          onChange={({ target }) => patch({ name: target.value })}
        />
      </EditorSection>
      <EditorSection title={t('Content')}>
        <ContentFields designer={designer} />
      </EditorSection>
      {type === 'poll' && storedId !== null && (
        <EditorSection title={t('Results')} description={t('Votes from all sessions')}>
          <PollResultsPanel pollId={storedId} hidesVoters />
        </EditorSection>
      )}
      <EditorSection title={t('Style')}>
        <SegmentedChoice
          label={t('Style')}
          options={LIVE_ELEMENT_STYLES}
          value={preset}
          onChange={(id) => patchDesign({ preset: id })}
        />
      </EditorSection>
      <OverridesSection draft={draft} onChange={(design) => patch({ design })} />
      <EditorSection title={t('Motion')}>
        <SegmentedChoice
          label={t('Motion')}
          options={LIVE_ELEMENT_MOTIONS}
          value={motion}
          onChange={(id) => patchDesign({ motion: id })}
        />
      </EditorSection>
      <EditorSection title={t('Position')}>
        <StagePositionPicker value={zone} onChange={(id) => patchDesign({ zone: id })} />
      </EditorSection>
      <EditorSection
        title={t('Brand kit')}
        description={t('Colors and heading font come from the kit and travel with the element.')}
      >
        <BrandKitSelect designer={designer} />
      </EditorSection>
    </div>
  )
}
