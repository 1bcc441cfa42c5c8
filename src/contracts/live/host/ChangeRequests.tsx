/*
 * Draws a strip with one button for each copy whose status is `changes_requested`, and nothing
 * when there is none. A click puts that copy into state, which opens the dialog with its
 * proposals; closing the dialog clears the state again.
 */
import { MessageSquareText } from 'lucide-react'
import { useState } from 'react'
import type { ContractTeamCopy } from '@protocol/contracts/records'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { ContractProposalsDialog } from '../../copies/proposals/ContractProposalsDialog'
import type { ContractManagerApi } from '../../core/api/createContractManagerApi'
import { BANNER_CLASSES } from '../frame/frameParts'
import { launchParticipantOf } from '../launchCopies'

/** Tells the leader of a launch who has asked for a change, and opens what they wrote. */
export function ChangeRequests({
  copies,
  api,
}: {
  copies: readonly ContractTeamCopy[]
  api: ContractManagerApi
}) {
  const t = useTranslation()
  // Keeps the copy as it was when clicked. The dialog is drawn outside the strip, so it stays open
  // with the same revision even if a newer list no longer has the copy among those asking.
  const [opened, setOpened] = useState<ContractTeamCopy | null>(null)
  // Derived at each render, so a button goes as soon as its copy has another status.
  const asking = copies.filter(({ status }) => status === 'changes_requested')
  return (
    <>
      {asking.length > 0 && (
        <output className={cn(BANNER_CLASSES, 'flex items-center gap-2.5 overflow-x-auto bg-warning/10')}>
          <MessageSquareText aria-hidden className="size-4 shrink-0 text-warning" />
          <strong className="shrink-0 font-semibold">{t('Changes requested')}</strong>
          {asking.map((copy) => (
            <Button
              key={copy.id}
              variant="outline"
              size="sm"
              className="shrink-0"
              onClick={() => setOpened(copy)}
            >
              {t("Read {name}'s proposal", { name: launchParticipantOf(copy)?.name })}
            </Button>
          ))}
        </output>
      )}
      {opened && <ContractProposalsDialog copy={opened} api={api} onClose={() => setOpened(null)} />}
    </>
  )
}
