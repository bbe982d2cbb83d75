/** "create_issue" and "createIssue" both become "Create Issue". */
export const humanizeIdentifier = (identifier: string): string =>
  identifier
    .replaceAll(/([a-z\d])([A-Z])/g, '$1 $2')
    .split(/[-_\s]+/)
    .filter((word) => word !== '')
    .map((word) => word[0]!.toUpperCase() + word.slice(1).toLowerCase())
    .join(' ')
