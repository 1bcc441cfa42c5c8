/*
 * Turns the raw values of the webinar form into the same event, state and template that a landing
 * page is drawn from, and shows the result scaled down in a frame. One `webinar` object feeds both
 * the event and its state, so the two cannot disagree. Missing values get presentable defaults,
 * because a half-filled form has to render too.
 */
import { firstText, recordOf } from '@protocol/fields'
import { useTranslation } from '@/lib/language/translate'
import { fieldsOf } from '../model/eventFields'
import { webinarToLandingEvent } from '../model/landing/landingEvent'
import { computeLandingEventState } from '../model/landing/landingState'
import { resolveLandingTemplate } from '../model/page/landingTemplate'
import { DEFAULT_CTA_TEXT } from '../model/webinar/settingsTable'
import { LandingTemplate } from '../templates/LandingTemplate'

interface WebinarLandingPreviewProps {
  /** The wizard's values as they are. */
  formData: object
  scheduledStartIso?: string | null
  brandKits?: readonly object[]
  /** Of the agency under whose name the page goes out; empty for none. */
  brandName?: string
}

/**
 * Satisfies the template's `onRegister` without making any request.
 */
const answerAsPreview = () => Promise.resolve({ preview: true })

/** The real landing page of a webinar that is being edited, shrunk and inert. It has no id, so nothing can be sent. */
function WebinarLandingPreview({
  formData,
  scheduledStartIso = null,
  brandKits = [],
  brandName = '',
}: WebinarLandingPreviewProps) {
  const t = useTranslation()
  const form = fieldsOf(formData)
  const kits = brandKits.map(recordOf)
  // The check on `form.brand_kit_id` keeps a form without a choice from matching a kit that has no
  // id either. A chosen id that is not in the list falls back to the global default, and without
  // one `kit` is undefined.
  const kit =
    kits.find(({ id }) => form.brand_kit_id && id === form.brand_kit_id) ??
    kits.find(({ isGlobalDefault }) => isGlobalDefault === true)
  // Form values may be strings or blank: a duration of "45" becomes 45, while "", 0 and "abc" all
  // become 60.
  const webinar = {
    title: firstText(form, 'title') || t('Webinar Title'),
    description: form.description,
    scheduled_start: scheduledStartIso,
    timezone: form.timezone,
    duration_minutes: Number(form.duration_minutes) || 60,
    host_name: form.host_name,
    brand_name: brandName,
    session_type: 'webinar',
    require_registration: form.require_registration,
    approval_mode: form.approval_mode,
    require_passcode: form.require_passcode,
    waiting_room_enabled: form.waiting_room_enabled,
    cta_text: form.cta_text || DEFAULT_CTA_TEXT,
    webinar_settings: { custom_registration_fields: form.registration_fields },
  }
  const event = webinarToLandingEvent(webinar, { hero_background_url: form.registration_hero_image_url }, kit)
  // The result is only a suggestion for the preview: `editorial_event` is drawn with the standard
  // template below.
  const template = resolveLandingTemplate({ layout_type: form.layout_type })
  // The content is laid out at 192.3% of the frame and scaled to 52%, which gives 100% again: a
  // frame 600px wide holds a page of about 1154px. Changing one number means changing the other.
  return (
    <figure className="overflow-hidden rounded-xl border">
      <figcaption className="flex justify-between bg-muted px-3 py-2 text-xs text-muted-foreground">
        <span className="font-semibold tracking-widest">{brandName || t('HALVO')}</span>
        {t('Event Landing Page')}
      </figcaption>
      <div inert aria-hidden className="h-105 overflow-hidden contain-strict">
        <div className="w-[192.3%] min-w-160 origin-top-left scale-52 *:min-h-202">
          <LandingTemplate
            id={template === 'editorial_event' ? 'standard' : template}
            event={event}
            eventState={computeLandingEventState(webinar)}
            onRegister={answerAsPreview}
          />
        </div>
      </div>
    </figure>
  )
}

export default WebinarLandingPreview
