/** What an agent proposes for the pottery's page. */
export const SATURDAY_PLAN = {
  objective: 'Add Saturday to the opening days',
  requirements: [
    {
      id: 'R1',
      text: 'The page names Saturday',
      acceptance: 'It says “Monday to Saturday”',
      sourceRefs: ['{{sourceId}}'],
      checkRefs: [],
      needsAcceptance: true,
    },
  ],
  scope: {
    operations: ['edit_file', 'command'],
    verificationRuns: ['TEST'],
    targets: ['index.html'],
    exclusions: [],
    maxToolCalls: null,
  },
  impact: [
    {
      target: 'index.html',
      owner: 'Anna',
      requirementIds: ['R1'],
      relatedTargets: [],
      checks: ['Read the page'],
    },
  ],
};
