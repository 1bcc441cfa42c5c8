/*
 * Shows cards in three conditions, full, loading and empty, and then the badges. The examples are
 * fixed markup without state. The loading card uses the same header, content and footer parts as
 * the full one, so the two can be compared side by side. Badges come from a list of variants,
 * followed by two special cases.
 */
import { CalendarPlus } from 'lucide-react'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { Card, CardContent, CardDescription, CardFooter, CardHeader, CardTitle } from '@/components/ui/Card'
import { EmptyState } from '@/components/ui/EmptyState'
import { Skeleton } from '@/components/ui/Skeleton'
import type { KitSection } from '../kitSection'
import { LONG_TEXT, Specimen, SpecimenGrid } from '../Specimen'

/**
 * Each entry serves as key, variant and visible label at once, so a new variant needs one word
 * here. `as const` keeps the names as literals for the variant prop.
 */
const BADGES = ['default', 'secondary', 'outline', 'success', 'warning', 'destructive'] as const

/**
 * The skeleton bars stand in for the first card's parts: two bars for title and description, a
 * tall one for the large figure, one for a button. If the full card changes its layout, change the
 * bars too, or the example no longer shows a card that keeps its shape while loading.
 */
function Cards() {
  // The dot in "On air" pulses only for people who have not asked for reduced motion. The last
  // badge is capped at 10rem, and its inner span does the cutting, so the long text ends in an
  // ellipsis instead of stretching the row.
  return (
    <div className="flex flex-col gap-6">
      <SpecimenGrid>
        <Card>
          <CardHeader>
            <CardTitle>Spring release</CardTitle>
            <CardDescription>Thursday, 17 April, 18:00</CardDescription>
          </CardHeader>
          <CardContent className="text-3xl font-semibold tabular-nums">1,284</CardContent>
          <CardFooter>
            <Button size="sm">Open studio</Button>
            <Button size="sm" variant="ghost">
              Share
            </Button>
          </CardFooter>
        </Card>
        <Card>
          <CardHeader>
            <CardTitle>{LONG_TEXT}</CardTitle>
            <CardDescription>A title nobody planned for</CardDescription>
          </CardHeader>
        </Card>
        <Card aria-busy>
          <CardHeader>
            <Skeleton className="w-2/3" />
            <Skeleton className="h-3 w-1/2" />
          </CardHeader>
          <CardContent>
            <Skeleton className="h-9 w-1/3" />
          </CardContent>
          <CardFooter>
            <Skeleton className="h-8 w-24" />
          </CardFooter>
        </Card>
      </SpecimenGrid>
      <Card>
        <EmptyState
          icon={CalendarPlus}
          title="Plan your first event"
          message="Invite people, rehearse with your team and go live from the browser."
        >
          <Button>New event</Button>
        </EmptyState>
      </Card>
      <Specimen name="Badges">
        {BADGES.map((variant) => (
          <Badge key={variant} variant={variant}>
            {variant}
          </Badge>
        ))}
        <Badge variant="destructive">
          <span className="size-1.5 rounded-full bg-live motion-safe:animate-breathe" />
          On air
        </Badge>
        <Badge variant="outline" className="max-w-40">
          <span className="truncate">{LONG_TEXT}</span>
        </Badge>
      </Specimen>
    </div>
  )
}

/**
 * 310 puts this after the headers at 300 and before the charts at 370.
 */
export const section: KitSection = {
  id: 'cards',
  title: 'Cards and badges',
  about:
    'Cards full, empty and loading. Loading keeps the shape of what comes. Empty says what this is for and starts it.',
  order: 310,
  Content: Cards,
}
