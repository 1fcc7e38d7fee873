// Loaded before each test file. If `assert.ok` fails without a message, Node looks for the expression in the
// source. But tsx has changed the lines, so it searches for minutes, and nothing else runs in the meantime.
import assert from 'node:assert/strict';

const { ok } = assert;
assert.ok = (value, message = `${value} is not truthy.`) => ok(value, message);
