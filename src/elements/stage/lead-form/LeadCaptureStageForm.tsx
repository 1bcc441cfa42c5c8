/*
 * Shows a lead form over the stage and swaps it for the thanks once the answers are stored. This
 * component owns the entries, while LeadForm reports changes through enter and a stored result
 * through thank. Two records outlast it: the held element keeps a begun form on the page when the
 * host takes it away, and unfinishedLead keeps the entries for a later mount or the exit page. The
 * exit page passes them back as entered, which takes precedence over anything found in
 * unfinishedLead.
 */
import { X } from 'lucide-react'
import { type CSSProperties, useEffect, useMemo, useRef, useState } from 'react'
import type { AnyRecord } from '@protocol/fields'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { normalizeHexColor, readableOn } from '@/lib/look/hexColors'
import { openLinkInNewWindow } from '@/lib/platform/openLinks'
import { safeLink } from '@/lib/safety/safeLink'
import { dismissElement } from '../../layer/dismissals'
import { type ElementRendererProps, isForGuest } from '../../layer/ElementStage'
import { StageInsets } from '../../layer/StageInsets'
import { useHeldElement } from '../../layer/useHeldElement'
import {
  type LeadCapturePayload,
  type LeadConsent,
  readLeadCapture,
} from '../../records/lead-form/leadCapture'
import type { LeadReward } from '../../records/lead-form/leadReward'
import { panelTheme } from '../panelTheme'
import { LeadForm } from './LeadForm'
import { LeadThanks } from './LeadThanks'
import { type LeadEntries, unfinishedLead } from './unfinishedLead'

function widthOf(size: string) {
  if (size === 'small') return 'max-w-88'
  return size === 'large' ? 'max-w-xl' : 'max-w-md'
}

/**
 * The headline uses the primary colour adjusted to be readable on the background, while buttons
 * take their own colour if one is set. The form's own values are spread last, so its corner radius
 * wins over the one from panelTheme.
 */
function themeOf({ branding, display }: LeadCapturePayload) {
  const backgroundColor = normalizeHexColor(branding.backgroundColor, '#1f2937')
  const primary = normalizeHexColor(branding.primaryColor, '#8b5cf6')
  const { name, style } = panelTheme({ backgroundColor, primaryColor: branding.buttonColor || primary })
  const own = { '--lead-headline': readableOn(backgroundColor, primary), borderRadius: display.cornerRadius }
  return { name, style: { ...style, ...own } as CSSProperties }
}

/** Thanks without a link cover the stage only this long once the host has taken the form off it. */
const THANKS_MS = 6_000

/**
 * Shared by all forms that start empty, so the map must never be changed in place. LeadForm copies
 * it for each answer.
 */
const NOTHING_ENTERED: LeadEntries = { answers: new Map(), agreedTo: null }

/** What this person had begun to enter before the stage was gone for a while, as when a stream pauses. */
function findBegun(elementId: string) {
  // There is room for one unfinished form only, so entries that belong to another element are
  // ignored.
  const lead = unfinishedLead.get()
  return lead?.element.id === elementId ? lead : null
}

interface LeadCaptureStageFormProps extends ElementRendererProps {
  /** What was entered before the session ended. */
  entered?: LeadEntries
}

/** A classic lead form over the dimmed stage. */
export default function LeadCaptureStageForm(props: LeadCaptureStageFormProps) {
  const { element, isStaged, stage, entered, onClose } = props
  const t = useTranslation()
  const form = useMemo(() => readLeadCapture(element.data), [element.data])
  const [reward, setReward] = useState<LeadReward | null>(null)
  // Looked up once, on mount. Later writes to unfinishedLead come from this component itself and
  // must not flow back into it.
  const [begun] = useState(() => (entered ? null : findBegun(element.id)))
  const [entries, setEntries] = useState(entered ?? begun?.entries ?? NOTHING_ENTERED)
  // A restored form counts as begun from the start, so it is held before the person types again.
  const [hasBegun, setBegun] = useState(begun !== null)
  const hasLink = Boolean(reward?.downloadUrl || reward?.redirectUrl || form.formConfig.calendarUrl)
  const isThanksAlone = reward !== null && !hasLink
  // Depends on the boolean alone, so other renders don't restart the countdown. When it runs out,
  // only the hold ends: the reward stays set, and the thanks remain while the form is still on the
  // stage.
  useEffect(() => {
    if (!isThanksAlone) return undefined
    const timer = setTimeout(() => setBegun(false), THANKS_MS)
    return () => clearTimeout(timer)
  }, [isThanksAlone])
  useHeldElement(element.id, hasBegun, { isSent: reward !== null })
  const { submitLead, submitLeadLater } = stage.actions
  const isUnfinished = hasBegun && reward === null && !isStaged
  // Taken along while they fill it in: at the end, the page forgets how they came in.
  const submitLater = useRef(begun?.submit)
  // There is no cleanup on purpose of the flow: what was stored has to survive unmounting. Without
  // a submit function nothing is written, so a form that nobody has touched doesn't wipe the
  // entries of another. Once the answers are sent, isUnfinished turns false and the record is
  // cleared.
  useEffect(() => {
    const submit = submitLater.current
    if (submit) unfinishedLead.set(isUnfinished ? { element, entries, submit } : null)
  }, [element, entries, isUnfinished])
  // Left undefined when there is no way to submit or the form is merely staged. LeadForm then
  // checks the answers and stops.
  const send =
    submitLead && !isStaged
      ? (answers: AnyRecord, consent: LeadConsent) => submitLead(element, answers, consent)
      : undefined

  // The submit function goes into the ref before the state changes, so the effect after the next
  // render finds it. Passing the change on as a function lets two changes in one batch build on
  // each other.
  function enter(change: (before: LeadEntries) => LeadEntries) {
    submitLater.current = submitLeadLater?.(stage.person?.name)
    setBegun(true)
    setEntries(change)
  }
  function thank(earned: LeadReward) {
    setReward(earned)
    if (form.submitBehavior.downloadTrigger) openLinkInNewWindow(safeLink(earned.downloadUrl))
  }
  // Only a host's close button removes the form from the room, never a stray click or a timer.
  function hide() {
    // On the exit page the owner closes the form, and a guest dismisses it for themselves. In
    // other views the thanks give way to the form again, with its entries still there.
    if (entered) onClose?.()
    else if (isForGuest(stage)) dismissElement(element.id)
    else setReward(null)
  }
  // Stays undefined without onClose, which leaves out the close button and makes a click on the
  // backdrop do nothing. The stored entries are cleared first, so a form closed here is not
  // offered again as unfinished.
  const close =
    onClose &&
    (() => {
      unfinishedLead.set(null)
      onClose()
    })

  const theme = themeOf(form)
  const [picture, logo] = [safeLink(form.branding.imageUrl), safeLink(form.branding.logoUrl)]
  return (
    <>
      <div
        aria-hidden
        className={cn(
          'absolute inset-0 bg-black/55 backdrop-blur-sm',
          stage.view === 'attendee' && 'pointer-events-auto',
        )}
        onClick={close}
      />
      <StageInsets className="max-sm:p-2">
        <section
          aria-label={form.formConfig.headline || t('Get Access')}
          style={theme.style}
          className={cn(
            theme.name,
            widthOf(form.display.size),
            'pointer-events-auto relative flex max-h-full w-full flex-col place-self-center overflow-hidden border bg-background text-foreground shadow-float motion-safe:animate-rise',
          )}
        >
          {close && (
            <Button
              variant="ghost"
              size="icon"
              aria-label={t('Close')}
              className="absolute top-3 right-3 z-1 rounded-full bg-background/70"
              onClick={close}
            >
              <X aria-hidden />
            </Button>
          )}
          <div className="overflow-y-auto overscroll-contain">
            {picture && (
              <img
                src={picture}
                alt={t('Featured')}
                style={{ height: form.display.imageHeight }}
                className="w-full object-cover"
              />
            )}
            <div className="p-6 max-sm:p-5">
              {logo && <img src={logo} alt="" className="mx-auto mb-4 h-9 max-w-40 object-contain" />}
              {reward ? (
                <LeadThanks form={form} reward={reward} onClose={hide} />
              ) : (
                <LeadForm form={form} send={send} entries={entries} onEnter={enter} onSent={thank} />
              )}
            </div>
          </div>
        </section>
      </StageInsets>
    </>
  )
}
