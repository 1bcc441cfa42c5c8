/*
 * Draws the placeholder for a library or a folder that has nothing in it. A truthy folderName
 * switches all three texts from the library wording to the folder wording, while the folder button
 * and the sample prompts stay the same in both. The component keeps no state: a press on a sample
 * hands its text to onPick, and what happens with it is up to the parent.
 */
import { FolderPlus } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { WENDRO_SAMPLE_PROMPTS } from '../../records/common/kindCatalog'

interface EmptyProps {
  /** Set while a folder is shown. */
  folderName?: string
  onNewFolder: () => void
  onPick: (prompt: string) => void
}

/** A library or a folder without elements, and how the first one gets there. */
export function ElementsEmptyState({ folderName, onNewFolder, onPick }: EmptyProps) {
  const t = useTranslation()
  // Samples are translated before they are drawn, so the label, the React key and the text given
  // to onPick are one and the same string. Two samples with the same translation would therefore
  // share a key.
  const samples = WENDRO_SAMPLE_PROMPTS.slice(0, 5).map(({ text: sample }) =>
    t(sample, { link: 'https://example.com/vip' }),
  )
  return (
    <div className="flex flex-col items-center gap-2 rounded-xl border border-dashed px-6 py-12 text-center">
      <p className="font-mono text-xs text-highlight">
        {folderName ? t('empty folder') : t('nothing here yet')}
      </p>
      <h2 className="text-xl font-semibold wrap-anywhere">
        {folderName ? t('Build out {name}', { name: folderName }) : t('Create your first element kit')}
      </h2>
      <p className="max-w-md text-sm text-balance text-muted-foreground">
        {folderName
          ? t('Describe an element in the prompt above and it lands right here.')
          : t('Use the prompt above to describe an element, or create a folder to organize by event.')}
      </p>
      <Button variant="outline" className="my-3" onClick={onNewFolder}>
        <FolderPlus aria-hidden />
        {t('New folder')}
      </Button>
      <div className="flex max-w-xl flex-wrap justify-center gap-2">
        {samples.map((sample) => (
          <Button
            key={sample}
            variant="ghost"
            size="sm"
            className="rounded-full bg-foreground/6 font-normal"
            onClick={() => onPick(sample)}
          >
            {sample}
          </Button>
        ))}
      </div>
    </div>
  )
}
