import { text } from '@/lib/language/text'

/** The starters of the classic editor. Only "blank" may be saved without a headline. */
export const CTA_TEMPLATES = [
  {
    id: 'offer',
    name: text('Special Offer'),
    defaultContent: { headline: text('Limited Time Offer'), tagline: text('Only for people watching live') },
  },
  {
    id: 'event',
    name: text('Next Event'),
    defaultContent: { headline: text('Join Our Next Session'), tagline: text('Save your seat today') },
  },
  {
    id: 'download',
    name: text('Free Download'),
    defaultContent: {
      headline: text('Get the Free Guide'),
      tagline: text('Everything we covered, in one place'),
    },
  },
  {
    id: 'booking',
    name: text('Book a Call'),
    defaultContent: { headline: text("Let's Talk"), tagline: text('Pick a time that suits you') },
  },
  {
    id: 'newsletter',
    name: text('Newsletter'),
    defaultContent: { headline: text('Stay in the Loop'), tagline: text('Our best ideas, in your inbox') },
  },
  { id: 'blank', name: text('Blank'), defaultContent: { headline: '', tagline: '' } },
] as const

/** The template of that id, if there is one. */
export const findCtaTemplate = (templateId: string) => CTA_TEMPLATES.find(({ id }) => id === templateId)
