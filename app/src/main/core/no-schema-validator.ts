/**
 * For the library of MCP, which else makes a validator of `ajv` for each connection, and none where it could not load that:
 * then agents would have no tools. Nothing here asks it to judge a schema.
 */
export const NO_SCHEMA_VALIDATOR = {
  jsonSchemaValidator: {
    getValidator(): never {
      throw new Error('No schema is judged by the library of MCP');
    },
  },
} as const;
