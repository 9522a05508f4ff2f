export type ActionType = 'ANSWER_USER' | 'MODIFY' | 'CREATE' | 'EXECUTE' | 'UNKNOWN_ACTION';
export type Boundary = 'LOCAL_ONLY' | 'CROSSES_EXTERNAL' | 'UNKNOWN';

/** The kinds of text that a route may carry. */
export const CONTENT_KINDS = Object.freeze([
  'ANSWER_TEXT',
  'BLOCKER_TEXT',
  'COMMAND_TEXT',
  'ERROR_TEXT',
  'FINAL_REPORT_TEXT',
  'MESSAGE_TEXT',
  'NOTE_TEXT',
  'PROGRESS_TEXT',
  'PROPOSAL_TEXT',
  'SPOKEN_TEXT',
] as const);
export type ContentKind = (typeof CONTENT_KINDS)[number];

/** What a route does and where that lands. */
export type RouteAction = Readonly<{
  operationRef: string;
  actionType: ActionType;
  targetRef: string;
  targetKind: 'APPLICATION' | 'FILE' | 'SHELL' | 'SERVICE';
  boundary: Boundary;
  riskFlags: readonly string[];
  contentKind: ContentKind | null;
}>;

/** Who produces a route's bytes and how they travel. */
export type RouteSource = Readonly<{
  producerKind: 'ENGINE' | 'APPLICATION' | 'MEDIA_SERVICE' | 'USER';
  engineId: string | null;
  transportRef: string;
  transportBoundary: Boundary;
  adapterRef: string;
}>;

/** Whether the main process holds the route's whole text, and how the shadow reads the route. */
export type RouteText = Readonly<{
  completeTextPolicy: 'MAIN_COMPLETE_CLEAN_ONLY' | 'UNAVAILABLE_WITHOUT_NEW_BUFFER' | 'NOT_APPLICABLE_MEDIA';
  observerOutcome:
    | 'DIAGNOSTIC_COMPLETE_TEXT_NO_CANDIDATE_MATERIAL'
    | 'DIAGNOSTIC_COMPLETE_TEXT_UNAVAILABLE'
    | 'DIAGNOSTIC_MEDIA_ENVELOPE_UNAVAILABLE'
    | 'NO_EXISTING_POST_DISPATCH_HOOK';
}>;

export type RouteFields = Readonly<{ routeBindingId: string }> & RouteAction & RouteSource & RouteText;

export type RouteBinding = RouteFields &
  Readonly<{
    producerRef: string;
    producerVersion: number;
    producerHash: string;
    producerBindingRef: string;
    producerBindingVersion: number;
    producerBindingHash: string;
    transportVersion: number;
    transportHash: string;
    outcomeFlags: readonly string[];
  }>;

export const NO_RISK_FLAGS: readonly string[] = Object.freeze([]);

export const COMPLETE_TEXT: RouteText = {
  completeTextPolicy: 'MAIN_COMPLETE_CLEAN_ONLY',
  observerOutcome: 'DIAGNOSTIC_COMPLETE_TEXT_NO_CANDIDATE_MATERIAL',
};

export const routeIdOf = (routeName: string, phase: string): string =>
  `ROUTE-BINDING-${routeName}-${phase}-V1`;
