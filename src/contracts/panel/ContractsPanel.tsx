import { useTranslation } from '@/lib/language/translate'
import { useAuth } from '@/lib/session/AuthProvider'
import { WaitingLine } from '../copies/dialogParts'
import { ContractManagerPanel, type ManagerPanelOptions } from './ContractManagerPanel'
import { EmailSigningView } from './EmailSigningView'
import { TeamSigningView } from './TeamSigningView'
import { useContractsAccount } from './useContractsAccount'

export interface ContractsPanelProps extends ManagerPanelOptions {
  /** Only the contract on stage, for somebody who signs it as a member of the host's team. */
  teamOnly?: boolean
  onTeamRole?: (isTeamSigner: boolean) => void
  /** Only the signing of the copy that the address names. */
  emailSigningOnly?: boolean
}

/**
 * The way to a signed-in person's contracts. Another account or room starts it afresh. The next
 * session of a room doesn't: somebody may be writing a contract.
 */
export function ContractsPanel({ teamOnly, onTeamRole, emailSigningOnly, ...options }: ContractsPanelProps) {
  const t = useTranslation()
  const { isLoadingAuth } = useAuth()
  const account = useContractsAccount()
  const { liveSession, fallback } = options
  if (!account) return isLoadingAuth ? <WaitingLine>{t('Loading contracts…')}</WaitingLine> : fallback
  const key = `${account.scope}:${liveSession?.roomId}`
  if (emailSigningOnly) return <EmailSigningView key={key} api={account.manager} />
  if (teamOnly)
    return liveSession && <TeamSigningView key={key} api={account.manager} {...{ liveSession, onTeamRole }} />
  return <ContractManagerPanel key={key} account={account} {...options} />
}
