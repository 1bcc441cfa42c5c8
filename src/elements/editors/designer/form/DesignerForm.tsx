import { Input } from '@/components/ui/Input'
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '@/components/ui/Select'
import { useTranslation } from '@/lib/language/translate'
import { LIVE_ELEMENT_MOTIONS, LIVE_ELEMENT_STYLES } from '../../../records/designed/liveElementCatalog'
import { EditorSection } from '../../shared/controls'
import { setAtPath } from '../rules/designerContent'
import type { DraftDesign } from '../rules/designerDraft'
import { DESIGNER_FIELD_SCHEMAS, type DesignerFieldSpec } from '../rules/designerFields'
import type { Designer } from '../useDesigner'
import { SegmentedChoice, StagePositionPicker } from './choices'
import { DesignerField } from './DesignerField'
import { OverridesSection } from './OverridesSection'

/** Stands for "no kit" in the list: its items need a value. */
const NO_KIT = 'none'

function BrandKitSelect({ designer: { draft, kits, patch } }: { designer: Designer }) {
  const t = useTranslation()
  const chosenId = draft.kit?.id || NO_KIT
  const isUnlisted = chosenId !== NO_KIT && !kits.some(({ id }) => id === chosenId)
  return (
    <Select
      value={chosenId}
      onValueChange={(chosen) => patch({ kit: kits.find(({ id }) => id === chosen) ?? null })}
    >
      <SelectTrigger aria-label={t('Brand kit')}>
        <SelectValue />
      </SelectTrigger>
      <SelectContent>
        <SelectItem value={NO_KIT}>{t('Halvo default')}</SelectItem>
        {isUnlisted && <SelectItem value={chosenId}>{draft.kit?.name || t('Saved kit')}</SelectItem>}
        {kits.map(({ id, name }) => (
          <SelectItem key={id} value={id}>
            {name || t('Untitled kit')}
          </SelectItem>
        ))}
      </SelectContent>
    </Select>
  )
}

function ContentFields({ designer: { type, draft, errors, showErrors, patch } }: { designer: Designer }) {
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
  return DESIGNER_FIELD_SCHEMAS[type].map((entry, place) =>
    'row' in entry ? (
      <div key={place} className="grid auto-cols-fr grid-flow-col gap-3">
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
  const { draft, patch } = designer
  const { preset, motion, zone } = draft.design
  const patchDesign = (members: Partial<DraftDesign>) => patch({ design: { ...draft.design, ...members } })
  return (
    <div className="flex flex-col divide-y *:p-5">
      <EditorSection title={t('Name')} description={t('Only you see this, in your elements list.')}>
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
