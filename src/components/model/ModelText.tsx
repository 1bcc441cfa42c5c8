import { createContext, use, type ComponentProps, type MouseEvent } from 'react'
import Markdown, { type Components } from 'react-markdown'
import remarkGfm from 'remark-gfm'
import { cn } from '@/lib/look/classNames'
import { isNativeApp } from '@/lib/platform/device'
import { openExternalLink } from '@/lib/platform/openLinks'
import { safeLink } from '@/lib/safety/safeLink'
import './modelText.css'

type Navigate = (path: string) => void

const NavigateInApp = createContext<Navigate | undefined>(undefined)

/** The path, query and fragment of a link to this site; null for any other. */
function sameOriginPath(address: string): string | null {
  const { origin, pathname, search, hash } = new URL(address)
  // A path that starts with two slashes would name another site.
  return origin === location.origin && !pathname.startsWith('//') ? pathname + search + hash : null
}

function ModelLink({ href, children }: ComponentProps<'a'>) {
  const navigate = use(NavigateInApp)
  const address = safeLink(href, { contact: true })
  if (!address) return children
  const path = navigate && sameOriginPath(address)
  const follow = (event: MouseEvent) => {
    if (event.metaKey || event.ctrlKey || event.shiftKey || event.altKey || !(path || isNativeApp())) return
    event.preventDefault()
    if (path) navigate(path)
    else void openExternalLink(address)
  }
  return (
    <a href={path || address} target={path ? undefined : '_blank'} rel="noopener noreferrer" onClick={follow}>
      {children}
    </a>
  )
}

const PLUGINS = [remarkGfm]
const ELEMENTS: Components = {
  a: ModelLink,
  img: () => null,
  table: ({ children }) => (
    <div className="overflow-x-auto rounded-lg border">
      <table>{children}</table>
    </div>
  ),
}

interface ModelTextProps {
  text: string
  /** Follows links to this site inside the application; without it every link opens a new tab. */
  onNavigate?: Navigate
  className?: string
}

/** A language model's answer: markdown with tables, without pictures or HTML, its links checked. Load it lazily. */
export function ModelText({ text, onNavigate, className }: ModelTextProps) {
  return (
    <div dir="auto" className={cn('model-text text-sm wrap-anywhere', className)}>
      <NavigateInApp value={onNavigate}>
        <Markdown remarkPlugins={PLUGINS} components={ELEMENTS}>
          {text}
        </Markdown>
      </NavigateInApp>
    </div>
  )
}
