/*
 * Lets the user choose a CTA template and edit its words, list, price, date and buttons. Each step
 * is a controlled view of the draft in the editor: values come from it, and edits go back as a
 * patch of top-level fields, a patch of one named group, or a whole new draft from a helper such
 * as withCtaButton. Small field groups below the steps know nothing of the draft and only report
 * changes upwards. Optional parts show their fields while their switch is on.
 */
import { Plus, X } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { Input } from '@/components/ui/Input'
import { TextAreaField } from '@/components/ui/TextAreaField'
import { TextField } from '@/components/ui/TextField'
import { type CtaBrandPatch, type CtaPayload, createCtaDefaults } from '@/elements/records/cta/cta'
import { CTA_TEMPLATES } from '@/elements/records/cta/ctaTemplates'
import { chooseCtaTemplate, startCta, withCtaAccent, withCtaButton } from '@/elements/records/cta/editCta'
import { ctaButtonLink } from '@/elements/stage/cta/buildCtaDocument'
import { WEB_ADDRESS_HINT } from '@/lib/forms/fieldChecks'
import { text, useTranslation } from '@/lib/language/translate'
import {
  ColorInputField,
  EditorSection,
  OptionCardGroup,
  SelectField,
  SettingSliderRow,
  SettingToggleRow,
} from '../shared/controls'
import { translateLabels } from '../shared/translateLabels'
import type { ElementDraft } from '../shared/useElementDraft'

/**
 * Both buttons use these sizes, since ButtonFields renders the same size field for each.
 */
const BUTTON_SIZES = [
  { value: 'sm', label: text('Small') },
  { value: 'md', label: text('Medium') },
  { value: 'lg', label: text('Large') },
]

/**
 * The steps share these props, so they can all be rendered in the same way. Of the steps in this
 * folder shown here, TemplateStep is the one that reads kit.
 */
export interface CtaStepProps {
  editor: ElementDraft<CtaPayload>
  /** The colors of the brand kit in force. */
  kit: CtaBrandPatch | null
}

/**
 * The element name is optional, and its placeholder shows the draft's headline. Choosing a
 * template goes through setDraft because it rebuilds the draft as a whole, with the brand colors
 * in kit handed along.
 */
export function TemplateStep({ editor: { draft, patch, setDraft }, kit }: CtaStepProps) {
  const t = useTranslation()
  // A card is described by the template's own headline. A template with an empty headline has
  // nothing to show there, so it reads "Start from scratch".
  const options = CTA_TEMPLATES.map(({ id, name, defaultContent: { headline } }) => ({
    value: id as string,
    label: t(name),
    description: headline ? t(headline) : t('Start from scratch'),
  }))
  // Picking the template already in use does nothing, so a click on the selected card cannot run
  // the draft through chooseCtaTemplate again. For another id, startCta makes the fresh content
  // with the translator, and chooseCtaTemplate combines it with the current draft.
  const choose = (id: string) =>
    id !== draft.templateId && setDraft(chooseCtaTemplate(draft, startCta(id, t), kit))
  return (
    <>
      <TextField
        label={t('Element name (optional)')}
        placeholder={draft.headline.text}
        maxLength={100}
        value={draft.name}
        onChange={(name) => patch({ name })}
      />
      <OptionCardGroup label={t('Template')} value={draft.templateId} options={options} onChange={choose} />
    </>
  )
}

/**
 * Holds no state: every edit hands a complete new array to onChange. The methods with and
 * toSpliced return copies, so the array inside the draft is never changed in place. Lines are
 * keyed by their index, which suits inputs whose text comes wholly from items.
 */
function ListField({ items, onChange }: { items: string[]; onChange: (items: string[]) => void }) {
  const t = useTranslation()
  // A new line is an empty string at the end. Empty lines are not dropped here, or the new input
  // would vanish before anything could be typed.
  const add = (
    <Button size="sm" variant="outline" onClick={() => onChange([...items, ''])}>
      <Plus aria-hidden />
      {t('Add line')}
    </Button>
  )
  return (
    <EditorSection title={t('List')} description={t('Short lines, each with a tick')} action={add}>
      {items.map((item, index) => {
        const name = t('Line {number}', { number: index + 1 })
        return (
          <div key={index} className="flex gap-2">
            <Input
              aria-label={name}
              value={item}
              onChange={(event) => onChange(items.with(index, event.target.value))}
            />
            <Button
              size="icon"
              variant="ghost"
              aria-label={t('Remove {name}', { name })}
              onClick={() => onChange(items.toSpliced(index, 1))}
            >
              <X aria-hidden />
            </Button>
          </div>
        )
      })}
    </EditorSection>
  )
}

/**
 * Switching the price or the date off sends only enabled: false. The typed price, currency, date
 * and time are not touched by that patch; their fields are just no longer rendered.
 */
export function ContentStep({ editor: { draft, patch, patchGroup } }: CtaStepProps) {
  const t = useTranslation()
  const { pricing, eventDetails } = draft
  // Builds the value and change handler for one of the three text lines. The patch carries only
  // text, because the same group also holds the font, size and color that the text style fields
  // edit.
  const words = (line: 'headline' | 'tagline' | 'bodyText') => ({
    value: draft[line].text,
    // The parameter is named typed because text is already the imported label function.
    onChange: (typed: string) => patchGroup(line, { text: typed }),
  })
  return (
    <>
      <TextField label={t('Headline')} {...words('headline')} />
      <TextField label={t('Tagline')} {...words('tagline')} />
      <TextAreaField label={t('Body text')} rows={2} {...words('bodyText')} />
      <ListField items={draft.listItems} onChange={(listItems) => patch({ listItems })} />
      <SettingToggleRow
        label={t('Show a price')}
        checked={pricing.enabled}
        onCheckedChange={(enabled) => patchGroup('pricing', { enabled })}
      />
      {pricing.enabled && (
        <div className="grid grid-cols-3 items-end gap-4">
          <TextField
            label={t('Price')}
            value={pricing.price}
            onChange={(price) => patchGroup('pricing', { price })}
          />
          <TextField
            label={t('Former price')}
            value={pricing.originalPrice}
            onChange={(originalPrice) => patchGroup('pricing', { originalPrice })}
          />
          <TextField
            label={t('Currency')}
            maxLength={4}
            value={pricing.currency}
            onChange={(currency) => patchGroup('pricing', { currency })}
          />
        </div>
      )}
      <SettingToggleRow
        label={t('Show a date')}
        checked={eventDetails.enabled}
        onCheckedChange={(enabled) => patchGroup('eventDetails', { enabled })}
      />
      {eventDetails.enabled && (
        <div className="grid grid-cols-2 gap-4">
          <TextField
            label={t('Date')}
            value={eventDetails.date}
            onChange={(date) => patchGroup('eventDetails', { date })}
          />
          <TextField
            label={t('Time')}
            value={eventDetails.time}
            onChange={(time) => patchGroup('eventDetails', { time })}
          />
        </div>
      )}
    </>
  )
}

/**
 * The fields that both buttons have in common. The type is taken from secondaryButton, and the
 * first button must fit it too; what differs, such as the gradient or the border color, stays in
 * ButtonsStep.
 */
interface ButtonFieldsProps {
  button: Pick<CtaPayload['secondaryButton'], 'text' | 'url' | 'size' | 'textColor' | 'borderRadius'>
  onChange: (fields: Partial<ButtonFieldsProps['button']>) => void
}

/**
 * Reports one changed field at a time and leaves it to the caller where that is stored:
 * ButtonsStep passes setFirst for the first button and a group patch for the second.
 */
function ButtonFields({ button, onChange }: ButtonFieldsProps) {
  const t = useTranslation()
  // A blank link is not an error: "  " trims to an empty string and the hint stays away. Other
  // text gets the hint when ctaButtonLink finds no link in it. The text is still stored on each
  // keystroke, so a half-typed address can be finished.
  const error = button.url.trim() && !ctaButtonLink(button.url) ? t(WEB_ADDRESS_HINT) : undefined
  return (
    <>
      <TextField
        label={t('Button text')}
        value={button.text}
        onChange={(typed) => onChange({ text: typed })}
      />
      <TextField
        label={t('Link')}
        inputMode="url"
        placeholder="https://example.com/offer"
        error={error}
        value={button.url}
        onChange={(url) => onChange({ url })}
      />
      <SelectField
        label={t('Size')}
        value={button.size}
        options={translateLabels(t, BUTTON_SIZES)}
        onChange={(size) => onChange({ size })}
      />
      <SettingSliderRow
        label={t('Corner Radius')}
        unit="px"
        min={0}
        max={32}
        value={button.borderRadius}
        onChange={(borderRadius) => onChange({ borderRadius })}
      />
      <ColorInputField
        label={t('Text Color')}
        value={button.textColor}
        onChange={(textColor) => onChange({ textColor })}
      />
    </>
  )
}

/**
 * The first button lives in the buttons list and is changed through helpers that return a new
 * draft. The second has its own group and is patched directly, with a switch for showing it.
 */
export function ButtonsStep({ editor: { draft, setDraft, patchGroup } }: CtaStepProps) {
  const t = useTranslation()
  const { secondaryButton: second } = draft
  // The defaults are appended as a fallback. A draft with one stored button yields that button; a
  // draft with an empty list yields the first default, so the fields have something to show before
  // the first edit.
  const [first] = [...draft.buttons, ...createCtaDefaults().buttons]
  // With both lists empty there is nothing to edit. The check also lets the code below use first
  // without testing for undefined.
  if (!first) return null
  // In older records a button without a text is switched off. Editing the button switches it on.
  const setFirst = (fields: Partial<typeof first>) =>
    setDraft(withCtaButton(draft, { ...fields, enabled: true }))
  // The accent color shows the first button's bgColor but is written through withCtaAccent, not
  // setFirst, so that path does not send enabled: true. The gradient switch and its second color
  // do go through setFirst.
  return (
    <>
      <div className="grid items-start gap-4 sm:grid-cols-2">
        <ButtonFields button={first} onChange={setFirst} />
        <ColorInputField
          label={t('Accent Color')}
          value={first.bgColor}
          onChange={(color) => setDraft(withCtaAccent(draft, color))}
        />
      </div>
      <SettingToggleRow
        label={t('Gradient fill')}
        checked={first.useGradient}
        onCheckedChange={(useGradient) => setFirst({ useGradient })}
      />
      {first.useGradient && (
        <ColorInputField
          label={t('Second color')}
          value={first.gradientColor2}
          onChange={(gradientColor2) => setFirst({ gradientColor2 })}
        />
      )}
      <SettingToggleRow
        label={t('Second button')}
        checked={second.enabled}
        onCheckedChange={(enabled) => patchGroup('secondaryButton', { enabled })}
      />
      {second.enabled && (
        <div role="group" aria-label={t('Second button')} className="grid items-start gap-4 sm:grid-cols-2">
          <ButtonFields button={second} onChange={(fields) => patchGroup('secondaryButton', fields)} />
          <ColorInputField
            label={t('Border')}
            value={second.borderColor}
            onChange={(borderColor) => patchGroup('secondaryButton', { borderColor })}
          />
        </div>
      )}
    </>
  )
}
