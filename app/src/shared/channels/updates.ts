export const updatesBridge = {};
