import { applyCtaBrandPatch, type CtaBrandPatch, type CtaPayload, createCtaDefaults } from './cta'
import { findCtaTemplate } from './ctaTemplates'

type Words = (sentence: string) => string

/** The defaults of a template, with its starter texts in the host's language. */
export function startCta(templateId: string, translate: Words): CtaPayload {
  const fresh = createCtaDefaults(templateId)
  const worded = <Part extends { text: string }>(part: Part) => ({
    ...part,
    text: part.text && translate(part.text),
  })
  return {
    ...fresh,
    headline: worded(fresh.headline),
    tagline: worded(fresh.tagline),
    buttons: fresh.buttons.map(worded),
    secondaryButton: worded(fresh.secondaryButton),
  }
}

/** Gives a design another template's words. Its look stays, and so do the colors of a kit. */
export function chooseCtaTemplate(
  design: CtaPayload,
  fresh: CtaPayload,
  kit: CtaBrandPatch | null,
): CtaPayload {
  const moved: CtaPayload = {
    ...design,
    templateId: fresh.templateId,
    headline: { ...design.headline, text: fresh.headline.text },
    tagline: { ...design.tagline, text: fresh.tagline.text },
    bodyText: { ...design.bodyText, text: '' },
    buttons: fresh.buttons.map((button) => ({ ...button, ...design.buttons[0], text: button.text })),
    pricing: { ...design.pricing, price: '', originalPrice: '' },
    eventDetails: { ...design.eventDetails, date: '', time: '' },
    listItems: [],
    maxWidth: fresh.maxWidth,
    backdropBlur: fresh.backdropBlur,
  }
  if (!kit) return moved
  const colorOf = (line: CtaBrandPatch['headline']) => ({ color: line?.color })
  const lines = {
    headline: colorOf(kit.headline),
    tagline: colorOf(kit.tagline),
    bodyText: colorOf(kit.bodyText),
  }
  return applyCtaBrandPatch(moved, { ...kit, ...lines })
}

/** Takes a brand kit off a design: colors and fonts are the usual ones again, and the words stay. */
export function withoutCtaBrandKit(design: CtaPayload): CtaPayload {
  const { headline, tagline, bodyText, buttons, secondaryButton, background } = createCtaDefaults()
  const lookOf = ({ color, font }: { color: string; font: string }) => ({ color, font })
  const usual = applyCtaBrandPatch(design, {
    headline: lookOf(headline),
    tagline: lookOf(tagline),
    bodyText: lookOf(bodyText),
    buttons: buttons.map(({ bgColor, textColor, hoverColor, gradientColor2 }) => ({
      bgColor,
      textColor,
      hoverColor,
      gradientColor2,
    })),
    secondaryButton: { textColor: secondaryButton.textColor, borderColor: secondaryButton.borderColor },
    background: { color: background.color, gradientColor2: background.gradientColor2 },
  })
  return { ...usual, brand_kit_id: null }
}

/** Changes the first button, which a stored design may lack. */
export function withCtaButton(
  design: CtaPayload,
  fields: Partial<CtaPayload['buttons'][number]>,
): CtaPayload {
  const buttons = design.buttons.length > 0 ? design.buttons : createCtaDefaults().buttons
  return {
    ...design,
    buttons: buttons.map((button, index) => (index === 0 ? { ...button, ...fields } : button)),
  }
}

/** Sets the accent: the first button, the outline of the second, and the ticks of the list. */
export const withCtaAccent = (design: CtaPayload, color: string): CtaPayload => ({
  ...withCtaButton(design, { bgColor: color, hoverColor: color }),
  theme: { ...design.theme, accentColor: color },
  secondaryButton: { ...design.secondaryButton, borderColor: color },
})

/** Sets the background picture; without one the gradient returns. */
export function withCtaBackgroundImage(design: CtaPayload, imageUrl: string): CtaPayload {
  const plainType = design.background.type === 'image' ? 'gradient' : design.background.type
  return { ...design, background: { ...design.background, imageUrl, type: imageUrl ? 'image' : plainType } }
}

/** The name to store: the typed one, else the headline, else that of the template. */
export const ctaName = ({ name, headline, templateId }: CtaPayload, translate: Words): string =>
  name.trim() ||
  headline.text.trim().slice(0, 100) ||
  translate(findCtaTemplate(templateId)?.name ?? 'Call to Action')
