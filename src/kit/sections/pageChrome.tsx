/*
 * Shows the thin bars that stand above a page: a stack of announcements followed by two bars with
 * actions. The announcements come from a fixed list, and the two ChromeBars are written out in
 * place. All of them share one rounded frame.
 */
import { ShieldCheck, Sparkles } from 'lucide-react'
import { AnnouncementRow } from '@/components/chrome/announcements/AnnouncementRow'
import { ChromeBar } from '@/components/chrome/ChromeBar'
import { Button } from '@/components/ui/Button'
import type { KitSection } from '../kitSection'
import { LONG_TEXT } from '../Specimen'

/**
 * One entry for each of four variants, with a different mix of optional fields: two have no link,
 * one has a link without a label, and the last has both and a very long message. The id is the
 * React key.
 */
const ANNOUNCEMENTS = [
  { id: '1', message: 'New: record every guest on a track of their own.', link_url: '/new', variant: 'info' },
  { id: '2', message: 'All recordings of last night are back.', variant: 'success' },
  { id: '3', message: 'Streams may start a minute late today.', variant: 'warning' },
  { id: '4', message: LONG_TEXT, link_url: '/status', link_label: 'Status', variant: 'critical' },
]

function PageChrome() {
  // The overflow-hidden cuts the square ends of the first and last bar to the frame's round
  // corners. onClose does nothing, and the list is a constant, so closing a row removes nothing
  // from it.
  return (
    <div className="overflow-hidden rounded-xl border">
      {ANNOUNCEMENTS.map((announcement) => (
        <AnnouncementRow key={announcement.id} announcement={announcement} onClose={() => {}} />
      ))}
      <ChromeBar
        icon={ShieldCheck}
        tone="warning"
        actions={
          <>
            <Button size="sm" variant="ghost">
              Later
            </Button>
            <Button size="sm" variant="outline">
              Verify now
            </Button>
          </>
        }
      >
        Verify your phone by January 4, 2027 at 10:30 AM to keep your account open.
      </ChromeBar>
      <ChromeBar icon={Sparkles} tone="info" actions={<Button size="sm">Update</Button>}>
        A new Halvo Studio is ready, with sharper video on your calls.
      </ChromeBar>
    </div>
  )
}

export const section: KitSection = {
  id: 'page-chrome',
  title: 'Bars above a page',
  about: 'News, deadlines and updates: one line each, gone with one press.',
  order: 360,
  Content: PageChrome,
}
