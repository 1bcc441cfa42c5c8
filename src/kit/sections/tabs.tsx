/*
 * Shows rows of tabs in three situations: with a disabled tab, with icons and a forced focus look,
 * and with more tabs than fit. The Tabs are uncontrolled, each starting from its defaultValue, so
 * this code keeps no state.
 */
import { Radio, Users, Video } from 'lucide-react'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/components/ui/Tabs'
import { FORCED_FOCUS } from '../forcedStates'
import type { KitSection } from '../kitSection'
import { Specimen, SpecimenGrid } from '../Specimen'

/**
 * Ten entries, enough to outgrow the row. Each month is key, value and label at once, so the names
 * must differ.
 */
const MONTHS = [
  'January',
  'February',
  'March',
  'April',
  'May',
  'June',
  'July',
  'August',
  'September',
  'October',
]

function TabsSection() {
  // A tab and its content find each other by value, and defaultValue must match one of the tabs.
  // Drafts is disabled and so has no content. In the second row, People is the selected tab while
  // Stream wears the focus look, which keeps the two states apart to the eye. The min-w-0 on the
  // last one lets it shrink below the width of its months; without it, the row could push its
  // container wider instead of scrolling.
  return (
    <SpecimenGrid>
      <Specimen name="With a disabled one">
        <Tabs defaultValue="upcoming">
          <TabsList>
            <TabsTrigger value="upcoming">Upcoming</TabsTrigger>
            <TabsTrigger value="past">Past</TabsTrigger>
            <TabsTrigger value="drafts" disabled>
              Drafts
            </TabsTrigger>
          </TabsList>
          <TabsContent value="upcoming" className="text-sm text-muted-foreground">
            Three events this week.
          </TabsContent>
          <TabsContent value="past" className="text-sm text-muted-foreground">
            Nothing yet.
          </TabsContent>
        </Tabs>
      </Specimen>
      <Specimen name="With icons, one in focus">
        <Tabs defaultValue="people">
          <TabsList>
            <TabsTrigger value="people">
              <Users aria-hidden /> People
            </TabsTrigger>
            <TabsTrigger value="stream" className={FORCED_FOCUS}>
              <Radio aria-hidden /> Stream
            </TabsTrigger>
            <TabsTrigger value="video">
              <Video aria-hidden /> Video
            </TabsTrigger>
          </TabsList>
        </Tabs>
      </Specimen>
      <Specimen name="More than fit: the row scrolls">
        <Tabs defaultValue="May" className="min-w-0">
          <TabsList>
            {MONTHS.map((month) => (
              <TabsTrigger key={month} value={month}>
                {month}
              </TabsTrigger>
            ))}
          </TabsList>
        </Tabs>
      </Specimen>
    </SpecimenGrid>
  )
}

export const section: KitSection = {
  id: 'tabs',
  title: 'Tabs',
  about: 'Views of one thing, side by side. Arrow keys move between them.',
  order: 240,
  Content: TabsSection,
}
