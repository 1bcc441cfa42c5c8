/** How a whole launch is shown to those who run the room. */
import type { ContractCopyRecipient, ContractTeamCopy } from '@protocol/contracts/records'
import { type Translate, useTranslation } from '@/lib/language/translate'
import { NativeSelect } from '../../controls/NativeSelect'
import { launchParticipantOf } from '../launchCopies'
import { ContractStageSignerRow, FrameBanner, SignerGroup } from './frameParts'

type Copies = readonly ContractTeamCopy[]

/**
 * Goes by the status of the copy and not by its signatures, which are counted separately.
 */
const isCompleted = ({ status }: ContractTeamCopy) => status === 'completed'

/**
 * Each copy stands for one participant, so both totals are the number of copies. With three
 * copies, two participants signed and one copy completed, it reads "2 of 3 participants signed · 1
 * of 3 copies fully executed."
 */
const describeProgress = (t: Translate, copies: Copies) =>
  t('{count} of {count2} participants signed · {completed} of {count3} copies fully executed.', {
    count: copies.filter((copy) => launchParticipantOf(copy)?.signed).length,
    count2: copies.length,
    completed: copies.filter(isCompleted).length,
    count3: copies.length,
  })

/** The frame's `signed` and `total`. */
export const countsOf = (copy: ContractTeamCopy | undefined) => ({
  signed: copy?.recipients.filter(({ signed }) => signed).length,
  total: copy?.recipients.length,
})

export function LaunchBanner({ copies }: { copies: Copies }) {
  const t = useTranslation()
  // `every` is true for an empty list, so without this line a launch with no copies would be
  // announced as fully executed.
  if (copies.length === 0) return null
  const isDone = copies.every(isCompleted)
  return (
    <FrameBanner isDone={isDone} title={isDone ? t('Fully Executed') : t('Signing together')}>
      {describeProgress(t, copies)}
    </FrameBanner>
  )
}

/**
 * Draws nothing without a recipient, as when a copy yields no participant. A proposal counts as a
 * requested change only until the recipient signs. A given `roleName` replaces the recipient's
 * own.
 */
function Row({ of: recipient, roleName }: { of: ContractCopyRecipient | undefined; roleName?: string }) {
  if (!recipient) return null
  const { name, signed, signedAt, proposal } = recipient
  return (
    <ContractStageSignerRow
      {...{ name, signed, signedAt }}
      role={roleName ?? recipient.roleName}
      requested={!signed && Boolean(proposal)}
    />
  )
}

/**
 * The first two groups are about the copy on the screen, the last one about the whole launch, so
 * the shown participant appears twice. A failed refresh adds an alert below and leaves the rows as
 * they were last passed in.
 */
export function LaunchSigners(props: { copies: Copies; shown: ContractTeamCopy; hasFailed: boolean }) {
  const { copies, shown, hasFailed } = props
  const t = useTranslation()
  const participant = launchParticipantOf(shown)
  // Compares by object identity, so `participant` must be the very element of `recipients`; an
  // equal object would be listed in both groups. If no participant is found, all recipients land
  // in the host team.
  const team = shown.recipients.filter((recipient) => recipient !== participant)
  return (
    <>
      {team.length > 0 && (
        <SignerGroup title={t('Host team')}>
          {team.map((member) => (
            <Row key={member.roleId} of={member} />
          ))}
        </SignerGroup>
      )}
      <SignerGroup title={t('This copy')}>
        <Row of={participant} />
      </SignerGroup>
      <SignerGroup title={t('Participants across this launch')} note={describeProgress(t, copies)}>
        {copies.map((copy) => (
          <Row key={copy.id} of={launchParticipantOf(copy)} roleName={t('Participant')} />
        ))}
      </SignerGroup>
      {hasFailed && (
        <p role="alert" className="text-xs text-destructive">
          {t("Couldn't refresh the signers. Retrying…")}
        </p>
      )}
    </>
  )
}

export function CopySelector(props: {
  copies: Copies
  copyId: string | undefined
  onSelect: (copyId: string) => void
}) {
  const t = useTranslation()
  // With a single copy there is nothing to choose.
  if (props.copies.length < 2) return null
  return (
    <label className="flex items-center gap-2 text-xs whitespace-nowrap text-muted-foreground">
      <span className="@max-4xl:sr-only">{t('Showing the copy for')}</span>
      <NativeSelect
        className="w-40 grow text-foreground"
        value={props.copyId ?? ''}
        onChange={(event) => props.onSelect(event.target.value)}
      >
        {props.copies.map((copy) => (
          <option key={copy.id} value={copy.id}>
            {t("{name}'s copy", { name: launchParticipantOf(copy)?.name })}
          </option>
        ))}
      </NativeSelect>
    </label>
  )
}

/** The frame's `status` for somebody of the host's side who does not lead. */
export function describeFollowing(t: Translate, name: string | undefined, canStop: boolean): string {
  const following = name
    ? t("You're following {name}'s shared view.", { name })
    : t("You're following the presenter's shared view.")
  // The two sentences are translated separately and joined with a space.
  return canStop ? `${following} ${t('You can stop sharing for everyone.')}` : following
}
