/**
 * For the library of MCP. By default it makes a validator of `ajv`, of which Node sometimes hands it an empty one while the
 * guards load theirs: then no agent would get its tools until the next start. Nothing here asks it to judge a schema.
 */
export const NO_SCHEMA_VALIDATOR = {
  jsonSchemaValidator: {
    getValidator(): never {
      throw new Error('No schema is judged by the library of MCP');
    },
  },
} as const;
