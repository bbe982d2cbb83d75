import type { ReactNode } from 'react'

/** Will hold the notification inbox of the workspace; for now it only passes its pages through. */
export const NovuNotificationProvider = ({ children }: { children: ReactNode }) => children
