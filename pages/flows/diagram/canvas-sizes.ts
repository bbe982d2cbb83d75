/** What the canvas measures in, in pixels. */
export const NODE_WIDTH = 240
export const NODE_HEIGHT = 56
/** With what the last run says of the step. */
export const NODE_HEIGHT_WITH_RUN = 104
export const STUB_SIZE = { w: 130, h: 36 }
export const JOIN_END_SIZE = { w: 72, h: 28 }
/** From a branching step to where its branches begin. */
export const BRANCH_DISTANCE = 96
/** From the last step of the branches to where they meet. */
export const JOIN_DISTANCE = 72
/** How far an edge leaves a step straight, before it turns. */
export const EDGE_STEM = 36
export const EDGE_RADIUS = 14

export type LayoutDirection = 'LR' | 'TB'

const STUB = '__stub__'
const JOIN = '__join__'

/** Stands where a branch has no step yet. */
export const branchStubId = (nodeId: string, label: string): string => `${STUB}${nodeId}__${label}`
/** Stands where all branches of a router meet. */
export const joinEndId = (routerId: string): string => `${JOIN}${routerId}`

/** Whether it stands for a branch of this step. */
export const isBranchStubOf = (nodeId: string, id: string): boolean => id.startsWith(branchStubId(nodeId, ''))
export const isBranchStub = (id: string): boolean => id.startsWith(STUB)
export const isJoinEnd = (id: string): boolean => id.startsWith(JOIN)
