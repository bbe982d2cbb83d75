import { Link } from 'react-router'
import { cn } from '@/ui/cn'
import { authLinkClass } from './auth-layout'
import { anotherAccountUrl } from './sign-in-links'

/** Comes back to the path, as somebody else. */
export const AnotherAccountLink = ({ next, className }: { next: string; className?: string }) => (
  <Link to={anotherAccountUrl(next)} className={cn('self-center text-sm', authLinkClass, className)}>
    Not you? Use another account
  </Link>
)
