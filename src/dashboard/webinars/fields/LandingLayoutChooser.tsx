/*
 * Lets a host pick a page template from a fixed list, with a small SVG sketch for each. The
 * sketches are plain data, a page background and a list of rectangles, which one loop draws. The
 * parent owns the selection: a radio button reports its id through onChange, and the mark moves
 * once the new value comes back as a prop. layoutChoiceOf turns any value into a choice, so
 * something is selected even for an unknown id. The choice editorial_event is listed only if the
 * page had it when the chooser was mounted.
 */
import { useId, useState } from 'react'
import { text, useTranslation } from '@/lib/language/translate'
import {
  DEFAULT_BRAND_ACCENT as ACCENT,
  DEFAULT_BRAND_PRIMARY as PRIMARY,
} from '@/public/model/page/landingTemplate'

/** A shape of a sketch on a page of 96 × 54: x, y, width, height and color. */
type Shape = readonly [number, number, number, number, string]

/**
 * MIST is white with an alpha of 55 in hex, 85 of 255 or about a third, so the page color shows
 * through it. The other three are opaque.
 */
const [WHITE, INK, PALE, MIST] = ['#fff', '#1e293b', '#cbd5e1', '#ffffff55']

/** The templates that a host can choose, each with its page color and a sketch. */
// oxfmt-ignore
const LANDING_LAYOUT_CHOICES = [
  {
    id: 'standard', name: text('Standard (Default)'), description: text('Classic Halvo registration page — countdown timer, clean form'),
    page: '#150a2b', shapes: [[8, 16, 36, 5, WHITE], [8, 24, 28, 2, MIST], [8, 33, 7, 7, MIST], [17, 33, 7, 7, MIST], [26, 33, 7, 7, MIST], [56, 8, 32, 38, '#ffffff22'], [60, 35, 24, 6, ACCENT]],
  },
  {
    id: 'classic_saas', name: text('Classic SaaS'), description: text('Two-column hero with the form on the side'),
    page: '#f1f5f9', shapes: [[8, 12, 38, 5, INK], [8, 21, 34, 2, PALE], [8, 26, 30, 2, PALE], [8, 33, 38, 13, PALE], [56, 8, 32, 38, WHITE], [60, 35, 24, 6, PRIMARY]],
  },
  {
    id: 'centered_big_promise', name: text('Centered Big Promise'), description: text('Centered hero built around one big message'),
    page: WHITE, shapes: [[14, 10, 68, 7, INK], [26, 20, 44, 7, INK], [30, 32, 36, 2, PALE], [36, 39, 24, 6, PRIMARY]],
  },
  {
    id: 'background_card', name: text('Background Card'), description: text('Full background image with a centered card'),
    page: 'linear-gradient(160deg, #475569, #0f172a)', shapes: [[29, 8, 38, 38, WHITE], [34, 14, 28, 4, INK], [34, 23, 28, 2, PALE], [34, 35, 28, 6, PRIMARY]],
  },
  {
    id: 'agenda_first', name: text('Agenda First'), description: text('Title and description on top, the form below'),
    page: `linear-gradient(${PRIMARY} 40%, #f8fafc 40%)`, shapes: [[8, 8, 44, 5, WHITE], [8, 28, 42, 4, PALE], [8, 35, 42, 4, PALE], [8, 42, 42, 4, PALE], [60, 28, 28, 18, '#e2e8f0']],
  },
  {
    id: 'evergreen_on_demand', name: text('Evergreen On-Demand'), description: text('Watch now or time-slot picker for replays'),
    page: `linear-gradient(135deg, ${PRIMARY}, ${ACCENT})`, shapes: [[22, 13, 52, 6, WHITE], [30, 23, 36, 2, MIST], [34, 33, 28, 8, WHITE]],
  },
  // Only event campaigns offer it. Here, it is a choice for pages that have it.
  {
    id: 'editorial_event', name: text('Editorial Event'), description: text('Refined and story-led, like a magazine.'),
    page: WHITE, shapes: [[8, 10, 16, 2, PALE], [8, 16, 42, 6, INK], [8, 25, 32, 6, INK], [8, 36, 38, 2, PALE], [8, 41, 34, 2, PALE], [56, 6, 32, 42, PALE]],
  },
] as const satisfies readonly { id: string; name: string; description: string; page: string; shapes: readonly Shape[] }[]

/** The template of an id; the standard one for an id that is none of the choices. */
export const layoutChoiceOf = (id: unknown) =>
  LANDING_LAYOUT_CHOICES.find((choice) => choice.id === id) ?? LANDING_LAYOUT_CHOICES[0]

/** Chooses the template of a public page. */
export function LandingLayoutChooser({ value, onChange }: { value: string; onChange: (id: string) => void }) {
  const t = useTranslation()
  // Radio buttons with the same name exclude each other. A generated name keeps two choosers on
  // one page from clearing each other's selection.
  const group = useId()
  // An unknown id marks the standard template here without calling onChange, so the value of the
  // parent stays as it is until the host picks something.
  const chosen = layoutChoiceOf(value)
  // State without a setter keeps the choice of the first render. If the list followed `chosen`
  // instead, editorial_event would vanish as soon as the host tried another template, with no way
  // back.
  const [first] = useState(chosen)
  // A page that starts with editorial_event sees seven choices, others see six.
  const choices = LANDING_LAYOUT_CHOICES.filter(({ id }) => id !== 'editorial_event' || id === first.id)
  // The real radio buttons are hidden from view only, so keyboard and screen reader still reach
  // them, and the label around each draws the checked and focus styles. Shapes are painted in list
  // order, so a button must come after the card it lies on. They are keyed by x and y, so two
  // shapes of one sketch must not start at the same corner.
  return (
    <fieldset className="min-w-0">
      <legend className="mb-2 text-sm font-medium">{t('Template')}</legend>
      <div className="grid grid-cols-2 gap-2 sm:grid-cols-3">
        {choices.map(({ id, name, page, shapes }) => (
          <label
            key={id}
            className="relative cursor-pointer rounded-xl border p-1.5 outline-offset-2 outline-ring transition-colors hover:border-control has-checked:border-ring has-checked:bg-primary/10 has-focus-visible:outline-2"
          >
            <input
              type="radio"
              name={group}
              className="sr-only"
              checked={id === chosen.id}
              onChange={() => onChange(id)}
            />
            <svg
              aria-hidden
              viewBox="0 0 96 54"
              className="w-full rounded-lg ring-1 ring-border"
              style={{ background: page }}
            >
              {shapes.map(([x, y, width, height, fill]) => (
                <rect key={`${x} ${y}`} {...{ x, y, width, height, fill }} rx={1.5} />
              ))}
            </svg>
            <span className="block px-1 pt-1.5 pb-0.5 text-xs font-medium">{t(name)}</span>
          </label>
        ))}
      </div>
      <p className="mt-2 text-xs text-muted-foreground">{t(chosen.description)}</p>
    </fieldset>
  )
}
