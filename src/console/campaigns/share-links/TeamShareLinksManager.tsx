/*
 * Manages the share links of one campaign: it lists them, opens the panel for adding members,
 * exports the first tier and shows a member's second-tier links below their row. The main table
 * and the panel below a row both read the event's links through useShareLinks, and each picks its
 * own part. The settings come first: while links are off, there is just a hint, and managing the
 * second tier needs the two-tier structure. Only what is open is kept as state here.
 */
import { Download, Link2, Users } from 'lucide-react'
import { useState } from 'react'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Card } from '@/components/ui/Card'
import { EmptyState } from '@/components/ui/EmptyState'
import { ReadFailure } from '@/components/ui/ReadFailure'
import { Skeleton } from '@/components/ui/Skeleton'
import { toCsv } from '@/lib/csv/toCsv'
import { saveCsv } from '@/lib/csv/writeCsv'
import { useTranslation } from '@/lib/language/translate'
import type { AttributionSettings } from '@/public/model/landing/attributionSettings'
import type { Campaign } from '../record/campaign'
import { AddMembersPanel, NewLinkForm } from './AddMembersPanel'
import { buildShareLinkUrl, holderOf, type ShareLink, topLinksOf, useShareLinks } from './shareLinks'
import { ShareLinksTable } from './ShareLinksTable'

/**
 * Writes the full address of each link beside its token, so the file can be used for handing them
 * out. The cells have to follow the order of the header, since nothing but their position ties
 * them together.
 */
function exportLinks(links: readonly ShareLink[]) {
  const rows = links.map((link) => [
    link.holder_name,
    link.holder_email,
    link.track,
    link.token,
    buildShareLinkUrl(link),
  ])
  return saveCsv(toCsv([['Name', 'Email', 'Track', 'Token', 'Share Link'], ...rows]), 'team-share-links.csv')
}

function Tier2LinksPanel({ parentLink, onClose }: { parentLink: ShareLink; onClose: () => void }) {
  const t = useTranslation()
  // Reads all links of the event, because the table above holds only the top ones and the links of
  // this member are not among them.
  const { data = [] } = useShareLinks(parentLink.event_id)
  // The same token that the form below sends as `parent_token`, so a link added there belongs to
  // this list.
  const links = data.filter(({ parent_token }) => parent_token === parentLink.token)
  const heading = t('Tier 2 Links for {holder_name}', { holder_name: holderOf(parentLink) })
  return (
    <div className="flex flex-col gap-3 py-1">
      <div className="flex items-center justify-between gap-3">
        <h4 className="font-semibold">{heading}</h4>
        <Button variant="ghost" size="sm" onClick={onClose}>
          {t('Close')}
        </Button>
      </div>
      <NewLinkForm eventId={parentLink.event_id} parentLink={parentLink} />
      {links.length > 0 ? (
        <ShareLinksTable label={heading} rows={links} />
      ) : (
        <p className="text-muted-foreground">{t('No Tier 2 links yet.')}</p>
      )}
    </div>
  )
}

function MembersTable({ links, hasTwoTiers }: { links: readonly ShareLink[]; hasTwoTiers: boolean }) {
  const t = useTranslation()
  // One id is held, so at most one member is open: with A open, a click on B closes A and opens B,
  // and another click on B closes it.
  const [openId, setOpenId] = useState('')
  // A link of the second tier gets here when its first-tier link was removed. It cannot have links
  // below it, so it shows a plain "T2" instead of the button.
  const renderToggle = ({ id, holder_type }: ShareLink) =>
    holder_type === 'tier1' ? (
      <Button
        variant="outline"
        size="sm"
        aria-expanded={id === openId}
        onClick={() => setOpenId(id === openId ? '' : id)}
      >
        {t('Manage T2')}
      </Button>
    ) : (
      'T2'
    )
  // The extra column holds the only button that opens the details, so with a single tier there is
  // no way to open them from here. For rows that are not open, `detailsOf` gives false.
  return (
    <ShareLinksTable
      label={t('Team Share Links')}
      rows={links}
      extraColumn={hasTwoTiers ? { key: 'tier2', label: t('T2 Links'), render: renderToggle } : undefined}
      detailsOf={(link) =>
        link.id === openId && <Tier2LinksPanel parentLink={link} onClose={() => setOpenId('')} />
      }
    />
  )
}

interface TeamShareLinksManagerProps {
  eventId: string
  settings: AttributionSettings
  allEvents: readonly Campaign[]
}

/** Hands out a campaign's trackable links to the members of a team. */
export function TeamShareLinksManager({ eventId, settings, allEvents }: TeamShareLinksManagerProps) {
  const t = useTranslation()
  const [isAdding, setIsAdding] = useState(false)
  // Called before the early return below, as React needs the same hooks in the same order on each
  // render.
  const { data, isError, isPending, refetch } = useShareLinks(eventId)
  if (!settings.enabled) {
    return (
      <Card>
        <EmptyState
          icon={Link2}
          title={t('Team share links are off')}
          message={t(
            'Open Campaign Attribution and enable Team Share Links when you want to assign trackable links to your team.',
          )}
        />
      </Card>
    )
  }
  // These can include second-tier links that lost their parent. They stay in the table, where they
  // can be removed, but are neither counted nor exported: 4 members and 1 such link make 5 rows, a
  // heading with 4 and a file with 4.
  const links = topLinksOf(data ?? [])
  const members = links.filter(({ holder_type }) => holder_type === 'tier1')
  // `data` tells "not known yet" from "none". Until it is there, the heading shows "…" and the
  // notice about no members stays away, so neither loading nor a failure looks like an empty team.
  // The table depends on the links alone and can stand beside a read failure if earlier data is
  // still held.
  return (
    <section className="flex flex-col gap-3">
      <header className="flex flex-wrap items-center gap-2">
        <div className="mr-auto">
          <h3 className="font-semibold">
            {t('Tier 1 Members ({count})', { count: data ? members.length : '…' })}
          </h3>
          <p className="text-sm text-muted-foreground">
            {t('Assign unique trackable links to team members')}
          </p>
        </div>
        <Button variant="outline" disabled={members.length === 0} onClick={() => void exportLinks(members)}>
          <Download aria-hidden />
          {t('Export CSV')}
        </Button>
        <Button
          variant={isAdding ? 'outline' : 'default'}
          aria-expanded={isAdding}
          onClick={() => setIsAdding(!isAdding)}
        >
          {t('+ Add Members')}
        </Button>
      </header>
      {isAdding && (
        <AddMembersPanel eventId={eventId} allEvents={allEvents} onClose={() => setIsAdding(false)} />
      )}
      <Alert severity="info" role="note">
        {t(
          'V1: Max 2 tiers · One attribution owner per conversion · No split credit · Attribution tree refreshes every 5 min',
        )}
      </Alert>
      {isError && (
        <ReadFailure
          message={t('Could not load the share links. Please refresh to try again.')}
          onRetry={refetch}
        />
      )}
      {isPending && <Skeleton className="h-32 rounded-xl" />}
      {links.length > 0 && (
        <MembersTable links={links} hasTwoTiers={settings.tier_structure === 'two_tier'} />
      )}
      {data && links.length === 0 && (
        <Card>
          <EmptyState icon={Users} title={t('No members added yet. Click "Add Members" to get started.')} />
        </Card>
      )}
    </section>
  )
}
