/*
 * Supplies a string table that currently holds no entries.
 */
import type { Strings } from './entry.ts';

export const updatesStrings: Strings = {};
