/*
 * Shows the state of the service and links to help outside the console. The status card checks the
 * service when it appears and again on a click: the badge follows the query's state, while the
 * click also tells its result in a toast. The other cards are links that share the status card's
 * look. The mail card is built while rendering, as its address comes from a hook, and joins the
 * fixed links at the end.
 */
import { useQuery } from '@tanstack/react-query'
import { Activity, ArrowUpRight, BookOpen, type LucideIcon, Mail, MonitorPlay, Rocket } from 'lucide-react'
import type { ReactNode } from 'react'
import { Badge } from '@/components/ui/Badge'
import { requestJson } from '@/lib/api/requestJson'
import { useSupportAddress } from '@/lib/branding/WhiteLabelBrandingProvider'
import { text, useTranslation } from '@/lib/language/translate'
import { HELP_CENTER_BASE_URL, HELP_GETTING_STARTED_URL, HELP_HOSTING_URL } from '@/lib/links/helpLinks'
import { API_BASE_URL } from '@/lib/settings/appParams'
import { toast } from '@/lib/toasts/toast'

/**
 * Shared by the status button and the links, so that both look alike in the grid.
 */
const CARD =
  'focus-ring flex min-w-0 items-center gap-3 rounded-xl border bg-card p-3 text-left transition-colors hover:bg-accent/50'

/**
 * Built once when the module loads, so the texts are translated later, at each render.
 */
const LINKS = [
  {
    icon: Rocket,
    title: text('Getting started'),
    description: text('Your first room in minutes'),
    href: HELP_GETTING_STARTED_URL,
  },
  {
    icon: MonitorPlay,
    title: text('Hosting'),
    description: text('Run meetings and webinars'),
    href: HELP_HOSTING_URL,
  },
  {
    icon: BookOpen,
    title: text('Help center'),
    description: text('All guides in one place'),
    href: HELP_CENTER_BASE_URL,
  },
]

/**
 * Spans rather than blocks such as div or p, because this goes inside a button, where only
 * phrasing content is valid.
 */
function CardFace({ icon: Icon, title, children }: { icon: LucideIcon; title: string; children: ReactNode }) {
  return (
    <>
      <span className="grid size-10 shrink-0 place-items-center rounded-lg bg-muted">
        <Icon aria-hidden className="size-4.5" />
      </span>
      <span className="min-w-0 flex-1">
        <span className="block truncate text-sm font-medium">{title}</span>
        <span className="block truncate text-xs text-muted-foreground">{children}</span>
      </span>
    </>
  )
}

/**
 * A failed check is not repeated, so the card can say so at once. With no cache time, the result
 * is dropped when the card goes away, and a later visit begins with "Checking" again.
 */
const useSystemStatus = () =>
  useQuery({
    queryKey: ['systemStatus'],
    // The health address lies beside the API, not under it: a base ending in "/api" or "/api/"
    // loses that ending, and any other base stays as it is.
    queryFn: ({ signal }) =>
      requestJson('/health', { base: API_BASE_URL.replace(/\/api\/?$/, ''), token: null, signal }),
    retry: false,
    gcTime: 0,
  })

function StatusCard() {
  const t = useTranslation()
  const address = useSupportAddress()
  const { data, isError, isPending, refetch } = useSystemStatus()

  async function tellStatus() {
    // Refetch resolves with the outcome even when the check fails, so no catch is needed for that.
    // The returned result must be used, since isError and data in this function still belong to
    // the render in which the click happened.
    const check = await refetch()
    if (check.isError) {
      toast.error(
        t('Could not reach the Halvo status check. Email {address} if the problem continues.', { address }),
      )
    } else if (check.data?.status === 'DEGRADED') {
      toast.warning(
        t('Halvo Studio is reporting degraded service. Some real-time features may be slower than usual.'),
      )
    } else toast.success(t('All Halvo Studio systems are operational.'))
  }

  // The order matters: data is certain to exist only after the pending and error cases are out. A
  // failed new check shows "Unreachable" even though an earlier good answer is still held.
  function badge() {
    if (isPending) return <Badge variant="outline">{t('Checking')}</Badge>
    if (isError) return <Badge variant="destructive">{t('Unreachable')}</Badge>
    if (data.status === 'DEGRADED') return <Badge variant="warning">{t('Degraded')}</Badge>
    return <Badge variant="success">{t('Operational')}</Badge>
  }

  return (
    <button type="button" className={CARD} onClick={() => void tellStatus()}>
      <CardFace icon={Activity} title={t('System status')}>
        {t('Check the service now')}
      </CardFace>
      {badge()}
    </button>
  )
}

/** The state of the service, and the ways to help outside the console. */
export function SupportCards() {
  const t = useTranslation()
  const address = useSupportAddress()
  // Depends on the address from the hook and therefore cannot stand in LINKS.
  const mail = { icon: Mail, title: text('Email support'), description: address, href: `mailto:${address}` }
  // Titles serve as keys and must differ. Web links open in a new tab without access to this page,
  // while the mail link leaves out both attributes.
  return (
    <div className="grid gap-2 sm:grid-cols-2 lg:grid-cols-1">
      <StatusCard />
      {[...LINKS, mail].map(({ icon, title, description, href }) => (
        <a
          key={title}
          href={href}
          className={CARD}
          {...(!href.startsWith('mailto:') && { target: '_blank', rel: 'noopener noreferrer' })}
        >
          <CardFace icon={icon} title={t(title)}>
            {t(description)}
          </CardFace>
          <ArrowUpRight aria-hidden className="size-4 shrink-0 text-muted-foreground" />
        </a>
      ))}
    </div>
  )
}
