export const settingsBridge = {};
