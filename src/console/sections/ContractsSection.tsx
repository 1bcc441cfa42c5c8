import { ContractsPanel } from '@/contracts/panel/ContractsPanel'

/** The workspace's contracts: templates, drafts and everything that was sent. */
export default function ContractsSection() {
  return (
    <div className="mx-auto w-full max-w-300">
      <ContractsPanel inline />
    </div>
  )
}
