/*
 * Shows a help button that opens a popover listing the chat commands and their effects. The list
 * is fixed data that is translated as it is drawn. Nothing here sends or carries out a command.
 */
import { CircleHelp, X } from 'lucide-react'
import { useState } from 'react'
import { Button } from '@/components/ui/Button'
import { Popover, PopoverContent, PopoverTrigger } from '@/components/ui/Popover'
import { text, useTranslation } from '@/lib/language/translate'

/**
 * Module code cannot call the translation hook, so `text` wraps each description here and `t`
 * translates it during render. Words that share an effect stand in one string, which also serves
 * as the React key and so must be unique.
 */
const CHAT_COMMANDS = [
  { commands: '!confetti !celebrate', description: text('Throw confetti') },
  { commands: '!fireworks', description: text('Set off fireworks') },
  { commands: '!hearts', description: text('Send hearts') },
  { commands: '!poll', description: text('Remind the host of the poll') },
  { commands: '!qa !question', description: text('Remind the host of the questions') },
  { commands: '!price !rly', description: text('Show the price tracker') },
  { commands: '!nft', description: text('Show the NFT showcase') },
  { commands: '!leaderboard', description: text('Show the leaderboard') },
]

/** Lists the words that make something happen on stage. */
export function ChatCommandsHelp() {
  const t = useTranslation()
  // Held here because the popover has its own close button, which sets this directly. The trigger
  // and the popover's own ways of closing report through `onOpenChange`.
  const [isOpen, setIsOpen] = useState(false)
  // Each pair sits in a wrapper with `contents`, which makes no box of its own, so the terms and
  // descriptions line up in the two columns of the list's grid.
  return (
    <Popover open={isOpen} onOpenChange={setIsOpen}>
      <PopoverTrigger asChild>
        <Button variant="ghost" size="icon" aria-label={t('Chat Commands')} title={t('Chat Commands')}>
          <CircleHelp aria-hidden />
        </Button>
      </PopoverTrigger>
      <PopoverContent align="end" className="dark flex w-84 flex-col gap-3 text-sm">
        <div className="-my-1 -mr-1 flex items-center justify-between">
          <h2 className="font-semibold">{t('Chat Commands')}</h2>
          <Button variant="ghost" size="icon" aria-label={t('Close')} onClick={() => setIsOpen(false)}>
            <X aria-hidden />
          </Button>
        </div>
        <p className="text-muted-foreground">
          {t('Type these commands in chat to trigger effects and overlays:')}
        </p>
        <dl className="grid grid-cols-[auto_1fr] gap-x-3 gap-y-1.5 text-xs">
          {CHAT_COMMANDS.map(({ commands, description }) => (
            <div key={commands} className="contents">
              <dt className="font-mono text-primary">{commands}</dt>
              <dd className="text-muted-foreground">{t(description)}</dd>
            </div>
          ))}
        </dl>
        <p className="rounded-lg bg-foreground/6 p-3 text-xs text-muted-foreground">
          <strong className="mb-0.5 block font-semibold text-foreground">💡 {t('Pro Tip')}</strong>
          {t('The host decides whether the price tracker, the NFT showcase and the leaderboard are shown.')}
        </p>
      </PopoverContent>
    </Popover>
  )
}
