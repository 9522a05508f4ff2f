// npm run control-shadow: proves that the built workspace admits its rules and that every route reaches them.
import { runFixture } from '../control-core/graph/shadow-fixture.ts';
import { describeRefusal } from '../control-core/graph/shipped-files.ts';

try {
  console.log(JSON.stringify(runFixture()));
} catch (error) {
  console.error(describeRefusal(error));
  process.exitCode = 1;
}
