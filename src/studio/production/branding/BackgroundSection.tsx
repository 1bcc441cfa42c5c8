/*
 * Lets a host choose what the stage shows behind the tiles and, given a room id, have a picture
 * drawn from a description. The prompt goes through drawBackground to the API, and the address
 * that comes back is handed to onChange together with the choice of that picture. Nothing but the
 * prompt is kept here; the branding itself belongs to the caller.
 */
import { Sparkles } from 'lucide-react'
import { useState } from 'react'
import { useAction } from '@/components/actions/useAction'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { TextAreaField } from '@/components/ui/TextAreaField'
import { optionsOf } from '@/dashboard/brand-kits/brandChoices'
import { SelectField } from '@/elements/editors/shared/controls'
import { statusOf } from '@/lib/api/ApiError'
import { generateBackground } from '@/lib/api/integrations/virtualBackgrounds'
import { text, useTranslation } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import type { BrandingProps } from './StudioBrandKitEditor'

/** Refusals whose own words help the host: payment, rights, pace, a service that is away. */
const EXPLAINED_STATUSES = [402, 403, 429, 503]

async function drawBackground(prompt: string, roomId: string): Promise<string> {
  try {
    const { url } = (await generateBackground({ prompt, roomId })).background
    // An answer without a usable address counts as a failure. Throwing inside the try sends it
    // through the same logging and sorting as a refused request.
    if (typeof url !== 'string' || !url) throw new Error('No background image came back')
    return url
  } catch (error) {
    logger.error('Failed to generate background:', error)
    // A 429 is rethrown as it came, with its own message; a 500 is replaced by an error with an
    // empty message, so its details stay in the log.
    throw EXPLAINED_STATUSES.includes(statusOf(error)) ? error : new Error()
  }
}

function BackgroundGenerator({ onChange, roomId }: Pick<BrandingProps, 'onChange'> & { roomId: string }) {
  const t = useTranslation()
  const [prompt, setPrompt] = useState('')
  // Picture and choice go out in one change. With the address alone, the background chosen before
  // would stay active. If drawing throws, onChange isn't called and the branding stays as it was.
  const generate = useAction(
    async () =>
      onChange({
        generatedBgUrl: await drawBackground(prompt.trim(), roomId),
        activeBackground: 'generated',
      }),
    { failed: t('Failed to generate background. Please try again.') },
  )
  return (
    <>
      <TextAreaField
        rows={2}
        maxLength={500}
        label={t('Describe a background')}
        value={prompt}
        onChange={setPrompt}
      />
      <Button
        variant="outline"
        disabled={!prompt.trim() || generate.isBusy}
        onClick={() => void generate.run()}
      >
        {generate.isBusy ? <Spinner /> : <Sparkles aria-hidden />}
        {t('Generate background')}
      </Button>
    </>
  )
}

/** What lies behind the tiles: the stage's own navy, the brand's color, or a picture made from a sentence. */
export function BackgroundSection({ branding, onChange, roomId }: BrandingProps & { roomId: string | null }) {
  const t = useTranslation()
  // The generated choice exists only once there is a picture; spreading an empty or missing
  // address adds no key. It doesn't depend on roomId, so an earlier picture can be chosen even
  // where the generator is absent.
  const choices = {
    standard: text('Standard'),
    color: text('Background color'),
    ...(branding.generatedBgUrl && { generated: text('Generated picture') }),
  }
  return (
    <>
      <SelectField
        label={t('Stage background')}
        value={branding.activeBackground || 'standard'}
        options={optionsOf(t, choices)}
        onChange={(activeBackground) => onChange({ activeBackground })}
      />
      {roomId && <BackgroundGenerator onChange={onChange} roomId={roomId} />}
    </>
  )
}
