export * from './real-path.ts';
export * from './secret-files.ts';
