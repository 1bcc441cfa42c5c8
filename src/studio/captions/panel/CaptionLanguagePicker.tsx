/*
 * Shows the current language on a button and opens a searchable list of languages under it. The
 * caller owns the choice: a pick goes out through `onChange`, and the button shows it once a new
 * `value` comes back. Only the open state is kept here. One string of words per language serves as
 * the row's value, as the text to search and as the list's default value, so these three must be
 * built the same way.
 */
import { Check, ChevronDown, Languages } from 'lucide-react'
import { useId, useState } from 'react'
import { Button } from '@/components/ui/Button'
import { Command, CommandEmpty, CommandInput, CommandItem, CommandList } from '@/components/ui/Command'
import { Popover, PopoverContent, PopoverTrigger } from '@/components/ui/Popover'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { matchesSearch } from '@/lib/matchesSearch'
import { formatLanguageLabel, languageNameOf } from '@/realtime/settings/languageDisplayName'
import {
  CAPTION_LANGUAGES,
  findCaptionLanguage,
  type LanguageEntry,
} from '@/realtime/speech/languages/captionLanguages'

interface PickerProps {
  value: string
  onChange: (id: string) => void
  /**
   * Left out or undefined, it falls back to all caption languages; the captions panel counts on
   * this while no translation targets are offered.
   */
  languages?: readonly LanguageEntry[]
  ariaLabel?: string
  align?: 'start' | 'end'
  showLanguageIcon?: boolean
  className?: string
}

/** What finds a language: its name here and in English, and its code. */
const wordsOf = (language: LanguageEntry) => `${languageNameOf(language)} ${language.label} ${language.id}`

/**
 * The row's words come first and the search second, but `matchesSearch` takes them the other way
 * round. `Number` turns its answer into a score for the list.
 */
const matchLanguage = (words: string, search: string) => Number(matchesSearch(search, words))

/** A list of languages that is searched by name or code. */
export function CaptionLanguagePicker({
  value,
  onChange,
  languages = CAPTION_LANGUAGES,
  ariaLabel,
  align = 'start',
  showLanguageIcon = false,
  className,
}: PickerProps) {
  const t = useTranslation()
  const listId = useId()
  const [isOpen, setOpen] = useState(false)
  // The offered list goes first because its ids can be codes such as 'es-ES' instead of caption
  // ids such as 'es'. A value that is not offered is looked up among the caption languages, so the
  // button can still name it though no row gets the check mark.
  const chosen = languages.find(({ id }) => id === value) ?? findCaptionLanguage(value)
  // Picking the current language again is reported too, since nothing is compared here.
  const choose = (id: string) => {
    onChange(id)
    setOpen(false)
  }
  return (
    <Popover open={isOpen} onOpenChange={setOpen}>
      <PopoverTrigger asChild>
        <Button
          variant="outline"
          role="combobox"
          aria-label={ariaLabel ?? t('Caption language')}
          aria-expanded={isOpen}
          aria-controls={listId}
          className={cn('justify-between px-3', className)}
        >
          {showLanguageIcon && <Languages aria-hidden />}
          <span className="truncate">{formatLanguageLabel(chosen)}</span>
          <ChevronDown aria-hidden className="opacity-60" />
        </Button>
      </PopoverTrigger>
      <PopoverContent id={listId} data-caption-language-picker align={align} className="dark w-64 p-0">
        <Command
          label={t('Search languages')}
          filter={matchLanguage}
          defaultValue={chosen && wordsOf(chosen)}
        >
          <CommandInput placeholder={t('Search languages')} />
          <CommandList className="max-h-56 p-1">
            <CommandEmpty>{t('No languages found')}</CommandEmpty>
            {languages.map((language) => (
              <CommandItem key={language.id} value={wordsOf(language)} onSelect={() => choose(language.id)}>
                <span aria-hidden>{language.flag}</span>
                <span className="flex-1">{languageNameOf(language)}</span>
                {language.id === value && <Check aria-hidden className="text-highlight" />}
              </CommandItem>
            ))}
          </CommandList>
        </Command>
      </PopoverContent>
    </Popover>
  )
}
