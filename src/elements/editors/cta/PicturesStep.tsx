/*
 * Edits the two pictures of a CTA draft, one beside the text and one behind it. The draft belongs
 * to the editor passed in: controls read their values from it and write back through patchGroup or
 * setDraft. The picture beside the text can be picked in a field or generated from a prompt, and
 * both ways end in the same image url. Settings for that picture are rendered only once the url is
 * filled, and those for the background only while ctaHasFreeTextBlock holds for the draft.
 */
import { Sparkles } from 'lucide-react'
import { useState } from 'react'
import { textOf } from '@protocol/fields'
import { useAction } from '@/components/actions/useAction'
import { Button } from '@/components/ui/Button'
import { Field } from '@/components/ui/Field'
import { Input } from '@/components/ui/Input'
import { Spinner } from '@/components/ui/Spinner'
import { ctaHasFreeTextBlock } from '@/elements/records/cta/cta'
import { withCtaBackgroundImage } from '@/elements/records/cta/editCta'
import { integrationsApi } from '@/lib/api/resources/integrationsApi'
import { text, useTranslation } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { SelectField, SettingSliderRow, SettingToggleRow } from '../shared/controls'
import { PictureField } from '../shared/files/PictureField'
import { translateLabels } from '../shared/translateLabels'
import type { CtaStepProps } from './contentSteps'

/**
 * These option lists live outside the components, where the hook's translator is out of reach. The
 * labels are therefore wrapped in text here and pass through translateLabels at render.
 */
const SIDES = [
  { value: 'left', label: text('Left') },
  { value: 'right', label: text('Right') },
  { value: 'top', label: text('Top') },
]
const SIZES = [
  { value: 'small', label: text('Small') },
  { value: 'medium', label: text('Medium') },
  { value: 'large', label: text('Large') },
]
/**
 * The stored value and the shown word differ: cover reads as Fill and contain as Fit.
 */
const FITS = [
  { value: 'cover', label: text('Fill') },
  { value: 'contain', label: text('Fit') },
]

/**
 * Keeps the typed prompt in its own state, so unfinished words never reach the draft. Only a
 * finished address leaves, through onMade, which PicturesStep turns into the same image patch as a
 * picked file.
 */
function GeneratedPicture({ onMade }: { onMade: (address: string) => void }) {
  const t = useTranslation()
  const [prompt, setPrompt] = useState('')
  const generate = useAction(
    async () => {
      // A failure is handled twice: the log gets the details, and the rethrown error reaches
      // useAction, whose error state puts the message under the field.
      try {
        const address = textOf((await integrationsApi.Core.GenerateImage({ prompt })).url)
        // An answer without an address is treated as a failure. Otherwise the empty value would go
        // to onMade and replace the picture now in the draft.
        if (!address) throw new Error('The answer names no picture')
        onMade(address)
        // Cleared only after success, so a failed try leaves the words in place to be sent again.
        setPrompt('')
      } catch (error) {
        logger.error('Failed to generate image:', error)
        // Without this rethrow the action would end as a success and the field would show no
        // error.
        throw error
      }
    },
    { showsErrorInPlace: true },
  )
  return (
    <form
      onSubmit={(event) => {
        // Stops the browser's own form submit, which would reload the page and lose the draft.
        // Using a form lets Enter start the generation as well as the button, which is disabled
        // while a run is busy or the prompt is only spaces.
        event.preventDefault()
        void generate.run()
      }}
    >
      <Field
        label={t('Or describe a picture')}
        error={generate.error && t('The picture could not be made. Try again.')}
      >
        {(field) => (
          <div className="flex gap-2">
            <Input
              {...field}
              value={prompt}
              placeholder={t('e.g., A gift box with a purple ribbon')}
              onChange={(event) => setPrompt(event.target.value)}
            />
            <Button type="submit" variant="outline" disabled={generate.isBusy || !prompt.trim()}>
              {generate.isBusy ? <Spinner /> : <Sparkles aria-hidden />}
              {t('Generate')}
            </Button>
          </div>
        )}
      </Field>
    </form>
  )
}

/**
 * Clearing the picture beside the text hides its settings, but the patch names only url, so
 * position, size and the rest are not part of that change. The background address goes through
 * withCtaBackgroundImage instead of a plain patch, applied to the design that setDraft hands to
 * the callback.
 */
export function PicturesStep({ editor: { draft, setDraft, patchGroup } }: CtaStepProps) {
  const t = useTranslation()
  const { image, background, textLayout } = draft
  // Each control sends just the field it changed, for example { scale: 105 } after one step up
  // from 100.
  const set = (fields: Partial<typeof image>) => patchGroup('image', fields)
  return (
    <>
      <PictureField label={t('Picture beside the text')} value={image.url} onChange={(url) => set({ url })} />
      <GeneratedPicture onMade={(url) => set({ url })} />
      {image.url && (
        <div className="grid items-end gap-4 sm:grid-cols-3">
          <SelectField
            label={t('Position')}
            value={image.position}
            options={translateLabels(t, SIDES)}
            onChange={(position) => set({ position })}
          />
          <SelectField
            label={t('Size')}
            value={image.size}
            options={translateLabels(t, SIZES)}
            onChange={(size) => set({ size })}
          />
          <SelectField
            label={t('Cropping')}
            value={image.fit}
            options={translateLabels(t, FITS)}
            onChange={(fit) => set({ fit })}
          />
          <SettingSliderRow
            label={t('Scale')}
            unit="%"
            min={50}
            max={150}
            step={5}
            value={image.scale}
            onChange={(scale) => set({ scale })}
          />
          <SettingSliderRow
            label={t('Corner Radius')}
            unit="px"
            min={0}
            max={100}
            value={image.borderRadius}
            onChange={(borderRadius) => set({ borderRadius })}
          />
          <SettingToggleRow
            label={t('Drop Shadow')}
            checked={image.shadow}
            onCheckedChange={(shadow) => set({ shadow })}
          />
        </div>
      )}
      <PictureField
        label={t('Background picture')}
        help={t('Over a picture you can drag the text in the preview.')}
        value={background.imageUrl}
        onChange={(address) => setDraft((design) => withCtaBackgroundImage(design, address))}
      />
      {ctaHasFreeTextBlock(draft) && (
        <div className="grid items-end gap-4 sm:grid-cols-3">
          <SettingSliderRow
            label={t('Opacity')}
            unit="%"
            min={10}
            max={100}
            step={5}
            value={background.imageOpacity}
            onChange={(imageOpacity) => patchGroup('background', { imageOpacity })}
          />
          <SettingToggleRow
            label={t('Blur')}
            checked={background.blur}
            onCheckedChange={(blur) => patchGroup('background', { blur })}
          />
          <SettingToggleRow
            label={t('Shade behind text')}
            checked={textLayout.scrim}
            onCheckedChange={(scrim) => patchGroup('textLayout', { scrim })}
          />
        </div>
      )}
    </>
  )
}
