/*
 * Asks for a website address, has the server derive colors and fonts from that site, and hands the
 * result to the parent as a draft through onGenerated. Submitting the form runs the action, which
 * checks the address, begins a request and passes its abort signal along. The same signal is
 * consulted again before a draft or an error is let through. Closing the dialog ends the request,
 * so a late answer changes nothing. The progress display runs on its own timer and isn't tied to
 * how far the server has come.
 */
import { Sparkles } from 'lucide-react'
import { useEffect, useState } from 'react'
import { recordOf, textOf } from '@protocol/fields'
import { useAction } from '@/components/actions/useAction'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/components/ui/Dialog'
import { TextField } from '@/components/ui/TextField'
import { requestJson } from '@/lib/api/requestJson'
import { createStillWanted } from '@/lib/async/stillWanted'
import { text, useTranslation } from '@/lib/language/translate'
import { parseUrl } from '@/lib/links/parseUrl'

/**
 * Time each step stays up. With four steps the last text appears after 3 × 1.4 = 4.2 seconds and
 * then stays until the request settles.
 */
const STEP_MS = 1_400
const BRAND_KIT_GENERATION_STEPS = [
  text('Opening the website…'),
  text('Picking out its colors…'),
  text('Matching its fonts…'),
  text('Putting the kit together…'),
]
const NOTHING_FOUND = text("We couldn't extract a kit from that — want to start blank?")

async function requestBrandKitFromWebsite(site: URL, signal: AbortSignal) {
  const body = { mode: 'url', data: site.href }
  const answer = await requestJson('/brand-kit/generate', {
    method: 'POST',
    body,
    signal,
    fallbackText: NOTHING_FOUND,
  })
  // The fields may sit under data or at the top level of the answer; both shapes are read the same
  // way.
  const { style_description, colors, fonts, source_preview_url } = recordOf(answer.data ?? answer)
  return {
    name: site.hostname.replace(/^www\./, ''),
    description: textOf(style_description) || 'Generated from brand source',
    colors,
    fonts,
    ai_style_description: style_description,
    source_preview_url,
  }
}

function Progress() {
  const t = useTranslation()
  const [step, setStep] = useState(0)
  // Index of the last step. The bar's width is (step + 1) / (last + 1), so four steps show 25, 50,
  // 75 and 100 percent.
  const last = BRAND_KIT_GENERATION_STEPS.length - 1
  useEffect(() => {
    // The minimum stops the count at the last step; without it the index would run past the list
    // and the text would go blank.
    const timer = setInterval(() => setStep((now) => Math.min(last, now + 1)), STEP_MS)
    return () => clearInterval(timer)
  }, [last])
  return (
    <div role="status" className="flex flex-col gap-2 rounded-xl border p-3 text-sm">
      {t(BRAND_KIT_GENERATION_STEPS[step] ?? '')}
      <div className="h-1.5 rounded-full bg-muted">
        <div
          className="h-full rounded-full bg-primary transition-[width] duration-500"
          style={{ width: `${(100 * (step + 1)) / (last + 1)}%` }}
        />
      </div>
    </div>
  )
}

interface GenerateBrandKitDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  /**
   * Gets a draft to go on with; nothing is saved here. It isn't called once the request's signal
   * is aborted.
   */
  onGenerated: (draft: object) => void
  /**
   * Offered next to an error, as the way on when the website yields nothing.
   */
  onStartBlank: () => void
}

/** Starts a kit from a website's colors and fonts. Closing it drops a request that still runs. */
export function GenerateBrandKitDialog({
  open,
  onOpenChange,
  onGenerated,
  onStartBlank,
}: GenerateBrandKitDialogProps) {
  const t = useTranslation()
  const [address, setAddress] = useState('')
  // The initializer runs once per mount, so begin and end work on the same tracker across renders.
  const [requests] = useState(() => createStillWanted())
  // Returns end as the cleanup only while the dialog is open, so it runs when open turns false and
  // also when an open dialog unmounts.
  useEffect(() => (open ? requests.end : undefined), [open, requests])
  const generating = useAction(
    async () => {
      const site = /\s/.test(address.trim().split('/')[2] ?? '') ? null : parseUrl(address.trim())
      // Thrown before begin, so a bad address starts no request and shows up as the action's
      // error.
      if (!site) throw new Error(text('Enter a valid website URL, including https://.'))
      const signal = requests.begin()
      try {
        const draft = await requestBrandKitFromWebsite(site, signal)
        // The answer can arrive after the dialog was closed, so the signal is tested after the
        // wait, not before it.
        if (!signal.aborted) onGenerated(draft)
      } catch (failure) {
        // A failure that follows an abort is swallowed, since nobody waits for it any more. Others
        // go on to the action, which shows them in the form.
        if (!signal.aborted) throw failure
      }
    },
    { showsErrorInPlace: true, failed: t(NOTHING_FOUND) },
  )
  const { isBusy: isGenerating, error } = generating
  const canGenerate = /^https?:\/\/.+\..+/i.test(address.trim()) && !isGenerating

  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle className="flex items-center gap-2">
            <Sparkles aria-hidden className="size-5 text-primary" />
            {t('Generate Brand Kit')}
          </DialogTitle>
          <DialogDescription>
            {t('Start with a website URL, then review everything in the editor.')}
          </DialogDescription>
        </DialogHeader>
        <form
          className="flex flex-col gap-4"
          onSubmit={(event) => {
            event.preventDefault()
            // Tested here as well as on the buttons, so a submit can't start a second request
            // while one is running, however it was triggered.
            if (canGenerate) void generating.run()
          }}
        >
          <TextField
            label={t('Website URL')}
            help={
              /^(?!https?:)[^/\s]+\.[^\s.]{2}/i.test(address.trim())
                ? t('Begin the address with https://')
                : t('We read the colors and fonts of the page. You add the logos yourself.')
            }
            inputMode="url"
            placeholder="https://www.example.com"
            value={address}
            onChange={setAddress}
          />
          {isGenerating && <Progress />}
          {error && (
            <Alert>
              {error}
              <div className="mt-3 flex gap-2">
                <Button variant="outline" size="sm" disabled={!canGenerate}>
                  {t('Try Again')}
                </Button>
                <Button type="button" variant="ghost" size="sm" onClick={onStartBlank}>
                  {t('Start Blank')}
                </Button>
              </div>
            </Alert>
          )}
          <DialogFooter>
            <Button type="button" variant="outline" onClick={() => onOpenChange(false)}>
              {t('Cancel')}
            </Button>
            <Button disabled={!canGenerate}>{isGenerating ? t('Generating...') : t('Generate')}</Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  )
}
