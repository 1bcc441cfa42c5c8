/*
 * Draws what stands around the text of an assistant's message: the quoted request above it, and
 * the go-ahead cards and workspace buttons below it. It keeps no state of its own. Decisions and
 * opened views go out through the callbacks that the caller passes in, and the cards share their
 * progress through their own store.
 */
import { Mic, Sparkles } from 'lucide-react'
import type { OxaMessagePart, OxaRequest } from '@protocol/oxa/records'
import type { OxaWorkspaceView } from '@protocol/oxa/workspace'
import { Button } from '@/components/ui/Button'
import { text, useTranslation } from '@/lib/language/translate'
import type { DecideOnCard } from './confirmCardSends'
import { OxaConfirmCard } from './OxaConfirmCard'
import { confirmCardsOf } from './oxaLines'
import { OXA_VIEW_ICONS } from './viewIcons'

/**
 * The keys also decide which views get a button: `OxaMadeLinks` skips a view that isn't here.
 */
const OXA_MADE_LINKS: Record<OxaWorkspaceView, string> = {
  board: text('Open board'),
  notes: text('Open notes'),
  todos: text('Open to-dos'),
  diagram: text('Open diagram'),
  plan: text('Open plan'),
}

type OpenView = (view: OxaWorkspaceView, id: string | null) => void

/** Who asked for what, above the assistant's answer. */
export function OxaRequestQuote({ request }: { request?: OxaRequest | null }) {
  const t = useTranslation()
  // Without words there is nothing to quote, even if the name is known.
  if (!request?.text) return null
  const name = request.by || t('Someone')
  const Icon = request.source === 'voice' ? Mic : Sparkles
  return (
    <p className="mb-1 flex gap-1.5 border-l-2 border-highlight/50 pl-2 text-xs text-muted-foreground">
      <Icon aria-hidden className="mt-0.5 size-3 shrink-0" />
      <span className="min-w-0 wrap-anywhere">
        {request.source === 'voice' ? t('{name} said:', { name }) : t('{name} asked:', { name })}{' '}
        <i>“{request.text}”</i>
      </span>
    </p>
  )
}

/** Buttons to the workspace views that an answer made or changed. */
function OxaMadeLinks({ made, onOpen }: Pick<OxaMessagePart, 'made'> & { onOpen?: OpenView }) {
  const t = useTranslation()
  // Filtering comes before the length check, so a message with only unknown views draws no empty
  // row. `Object.hasOwn` also turns down inherited names such as "toString", which a plain lookup
  // would find.
  const links = made?.filter(({ view }) => Object.hasOwn(OXA_MADE_LINKS, view)) ?? []
  if (!onOpen || links.length === 0) return null
  return (
    <div className="flex flex-wrap gap-1.5">
      {links.map(({ view, id = null }, index) => {
        const Icon = OXA_VIEW_ICONS[view]
        return (
          <Button
            key={index}
            size="sm"
            variant="outline"
            className="h-7 rounded-full"
            onClick={() => onOpen(view, id)}
          >
            <Icon aria-hidden className="size-3.5 text-primary" />
            {t(OXA_MADE_LINKS[view])}
          </Button>
        )
      })}
    </div>
  )
}

interface OxaMessageExtrasProps {
  /**
   * Null or undefined gives no cards and no links; the wrapper then has no children and
   * `empty:hidden` takes away its margin.
   */
  oxa: OxaMessagePart | null | undefined
  /** If it is missing, no card with a decision is drawn. */
  onDecide?: DecideOnCard
  onOpen?: OpenView
}

/** What stands under the text of one of her messages: go-ahead cards, then links to what she made. */
export const OxaMessageExtras = ({ oxa, onDecide, onOpen }: OxaMessageExtrasProps) => (
  <div className="mt-2 flex flex-col gap-2 empty:hidden">
    {onDecide &&
      confirmCardsOf(oxa)
        .filter(({ confirmId }) => confirmId)
        .map((card) => <OxaConfirmCard key={card.confirmId} card={card} onDecide={onDecide} />)}
    <OxaMadeLinks made={oxa?.made} onOpen={onOpen} />
  </div>
)
