import { ArrowLeft } from 'lucide-react'
import { Link } from 'react-router'
import { createPageUrl } from '@/lib/links/pageUrl'
import { Button } from '../ui/Button'

/** The bar over a page that stands outside the console; it leads back there, and reaches over the page's side margins. */
export const BackBar = ({ label }: { label: string }) => (
  <nav className="-mx-2 border-b bg-sidebar px-4 py-2 md:mx-0">
    <Button asChild variant="ghost" size="sm">
      <Link to={createPageUrl('Dashboard')}>
        <ArrowLeft aria-hidden />
        {label}
      </Link>
    </Button>
  </nav>
)
