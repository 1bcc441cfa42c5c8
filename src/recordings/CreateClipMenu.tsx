/*
 * Draws a button with a menu of CLIP_TOOLS, and the dialog of the tool picked there. Picking an
 * item stores its whole entry in state, and that entry supplies the dialog to draw; closing the
 * dialog sets the state back to null.
 */
import { ChevronDown, Scissors } from 'lucide-react'
import { Suspense, useState } from 'react'
import { Button, type ButtonProps } from '@/components/ui/Button'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '@/components/ui/DropdownMenu'
import { useTranslation } from '@/lib/language/translate'
import type { Recording } from './record/recording'
import { CLIP_TOOLS, type ClipTool } from './recordingPlaces'

/** The ways to cut a clip from a recording, and the one that is open. */
export function CreateClipMenu({ recording, ...button }: ButtonProps & { recording: Recording }) {
  const t = useTranslation()
  // Null means that no dialog is mounted, so a dialog starts afresh each time. It is drawn beside
  // the menu and not inside it, since the menu's content goes away once an item is picked.
  const [tool, setTool] = useState<ClipTool | null>(null)
  return (
    <>
      <DropdownMenu>
        <DropdownMenuTrigger asChild>
          <Button {...button}>
            <Scissors aria-hidden />
            {t('Create Clip')}
            <ChevronDown aria-hidden className="size-3.5 text-muted-foreground" />
          </Button>
        </DropdownMenuTrigger>
        <DropdownMenuContent align="start">
          {CLIP_TOOLS.map((one) => (
            <DropdownMenuItem key={one.label} onSelect={() => setTool(one)}>
              <one.icon aria-hidden />
              {t(one.label)}
            </DropdownMenuItem>
          ))}
        </DropdownMenuContent>
      </DropdownMenu>
      <Suspense>{tool && <tool.Dialog recording={recording} onClose={() => setTool(null)} />}</Suspense>
    </>
  )
}
