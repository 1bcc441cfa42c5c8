/*
 * Offers the chat's tools in a small menu. Each item only asks the panels to open a dialog by its
 * name; the dialogs themselves are rendered elsewhere, so they do not depend on the menu staying
 * open.
 */
import { Bot, FileText, Languages, Sparkles } from 'lucide-react'
import { CardAction } from '@/audience/chat/messages/CardAction'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '@/components/ui/DropdownMenu'
import { useTranslation } from '@/lib/language/translate'
import { useStudio, useStudioRole } from '../../../state/useStudio'

/** The chat's way to the translator, its summary and the room assistant. */
export function ChatHelpersMenu() {
  const t = useTranslation()
  const { openDialog } = useStudio().panels
  // The summary is offered only to those who can manage the session; the translator and the
  // assistant are there for everybody who sees the menu.
  const { canManage } = useStudioRole()
  // The menu is not modal, so the page around it stays usable while it is open.
  return (
    <DropdownMenu modal={false}>
      <DropdownMenuTrigger asChild>
        <CardAction icon={Sparkles} label={t('Chat tools')} className="size-8" />
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end">
        <DropdownMenuItem onSelect={() => openDialog('textTranslator')}>
          <Languages aria-hidden />
          {t('Text Translator')}
        </DropdownMenuItem>
        {canManage && (
          <DropdownMenuItem onSelect={() => openDialog('chatSummary')}>
            <FileText aria-hidden />
            {t('Chat Summary')}
          </DropdownMenuItem>
        )}
        <DropdownMenuItem onSelect={() => openDialog('roomAssistant')}>
          <Bot aria-hidden />
          {t('AI Assistant')}
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
