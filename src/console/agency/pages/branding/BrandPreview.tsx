/*
 * Draws a small mock of the portal from the form as it stands, saved or not, filled with the
 * agency's own name, user and counts from the overview. The typed colors are normalized first,
 * with the default set as fallbacks, and then become an inline style on the mock's frame. That
 * keeps the brand look inside the frame while the section around it keeps the console's own. It
 * holds no state, so each new form value simply redraws it.
 */
import type { AgencyPortalOverview } from '@protocol/partners/agency'
import { AGENCY_BRAND_COLOR_DEFAULTS } from '@/lib/agency/agencyBrand'
import { text } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { useRoomTranslation } from '@/lib/rooms/useRoomTranslation'
import { brandStyleOf } from '../../records/brandLook'
import { AgencyAvatar, AgencySection } from '../../shell/pageParts'
import { type BrandForm, colorsOf } from './brandForm'

/**
 * Sample menu entries, translated when drawn. The first is shown as the active page, and each text
 * doubles as its React key, so no two may be equal.
 */
const ITEMS = [text('Dashboard'), text('Usage'), text('Members'), text('Branding'), text('Settings')]

/**
 * The extra class goes to the number, not to the box around it.
 */
const Figure = ({
  label,
  value,
  className,
}: {
  label: string
  value: string | number
  className?: string
}) => (
  <p className="rounded-lg border bg-card p-3 text-muted-foreground">
    <span className={cn('block text-xl font-semibold text-foreground', className)}>{value}</span>
    {label}
  </p>
)

/** A miniature portal that follows every keystroke. */
export function BrandPreview({ form, overview }: { form: BrandForm; overview: AgencyPortalOverview }) {
  const t = useRoomTranslation()
  // The legend prints these normalized values too, so it can differ from what stands in the color
  // fields.
  const colors = colorsOf(form, AGENCY_BRAND_COLOR_DEFAULTS)
  // Trimming makes a name of spaces count as empty. The order is typed name, then the agency's
  // name, then the general title in the sidebar.
  const company = form.companyName.trim() || overview.agency?.name
  const legend = [
    [t('Primary:'), colors.primary],
    [t('Accent:'), colors.accent],
  ]
  return (
    <AgencySection
      title={t('Live Preview')}
      note={t('Changes update in real time')}
      className="@4xl:sticky @4xl:top-22"
    >
      <div
        style={brandStyleOf(colors, form.fontFamily)}
        className="grid h-72 grid-cols-[9fr_11fr] overflow-hidden rounded-xl border bg-background text-xs"
      >
        <div className="flex min-w-0 flex-col gap-1 bg-sidebar p-3 text-sidebar-foreground">
          <p className="mb-2 truncate px-2 text-sm font-semibold">{company || t('Agency Portal')}</p>
          {ITEMS.map((item, index) => (
            <p
              key={item}
              className={cn(
                'truncate rounded-md px-2 py-1.5',
                index === 0 ? 'bg-primary text-primary-foreground' : 'opacity-75',
              )}
            >
              {t(item)}
            </p>
          ))}
          <p className="mt-auto flex items-center gap-2">
            <AgencyAvatar name={company} className="size-6 text-[10px]" />
            <span className="truncate">{overview.user?.name || t('Portal Admin')}</span>
          </p>
        </div>
        <div className="flex min-w-0 flex-col gap-3 p-3">
          <Figure label={t('Rooms')} value={overview.counts?.roomsTotal ?? 0} className="text-success" />
          <Figure label={t('Members')} value={overview.counts?.activeMembers ?? 0} />
        </div>
      </div>
      <p className="flex flex-wrap gap-x-4 gap-y-1 text-xs text-muted-foreground">
        {legend.map(([label, color]) => (
          <span key={label} className="flex items-center gap-1.5">
            <span aria-hidden className="size-2.5 rounded-full" style={{ background: color }} />
            {label} {color}
          </span>
        ))}
        <span>{t('Font: {previewFont}', { previewFont: form.fontFamily })}</span>
      </p>
    </AgencySection>
  )
}
