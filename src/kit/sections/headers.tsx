/*
 * Shows the page header twice, once with ordinary content and once with far too much text, and
 * then profile photos with and without a usable picture. The examples are fixed and keep no state.
 */
import { CalendarDays, Radio } from 'lucide-react'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { PageHeader } from '@/components/ui/PageHeader'
import { ProfilePhoto } from '@/components/ui/ProfilePhoto'
import type { KitSection } from '../kitSection'
import { LONG_TEXT, Specimen } from '../Specimen'

/**
 * The second header gets the long text as title and subtitle at once, next to a button that has to
 * keep its place.
 */
function Headers() {
  // The first photo's address is built from the current origin, so it works on whatever host
  // serves the page. The third points to another site and should end in its "?". The large one
  // also enlarges its initials, because its size class alone does not change the text.
  return (
    <div className="flex flex-col gap-10">
      <PageHeader
        icon={CalendarDays}
        title="Events"
        badge={<Badge variant="outline">12</Badge>}
        subtitle="Everything you host, from the first idea to the replay."
        actions={
          <>
            <Button variant="outline">Templates</Button>
            <Button>New event</Button>
          </>
        }
      />
      <PageHeader
        animatedAccent
        icon={Radio}
        title={LONG_TEXT}
        subtitle={LONG_TEXT}
        actions={<Button>Go live</Button>}
      />
      <Specimen name="Profile photos: a picture, initials, an address that is not allowed">
        <ProfilePhoto src={`${window.location.origin}/halvo-icon-192.png`} alt="Ada Lovelace" fallback="AL" />
        <ProfilePhoto fallback="AL" />
        <ProfilePhoto src="https://elsewhere.example/me.png" fallback="?" />
        <ProfilePhoto fallback="AL" className="size-16" fallbackClassName="text-xl" />
      </Specimen>
    </div>
  )
}

export const section: KitSection = {
  id: 'headers',
  title: 'Headers and photos',
  about: 'What the page is, and the one thing to do here. The gradient appears here and almost nowhere else.',
  order: 300,
  Content: Headers,
}
