import { capitalize, wordsOf } from '@/core/capitalize'

/** "create_issue" and "createIssue" both become "Create Issue". */
export const humanizeIdentifier = (identifier: string): string =>
  wordsOf(identifier)
    .map((word) => capitalize(word.toLowerCase()))
    .join(' ')
