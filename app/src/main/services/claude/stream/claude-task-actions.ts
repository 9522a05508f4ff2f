/** What a `tool_result` block proves: a result that doesn't say so is neither a success nor a failure. */
export function claudeToolOutcome(block: {
  readonly is_error?: unknown;
}): 'SUCCEEDED' | 'FAILED' | 'UNKNOWN' {
  if (block.is_error === true) return 'FAILED';
  return block.is_error === false ? 'SUCCEEDED' : 'UNKNOWN';
}
