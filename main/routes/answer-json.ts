import type { Request } from "express";
import { trackedAsyncHandler } from "../frame/api-activity";

/** The handler of a route that answers with the result of its work and nothing else. */
export function answerJson<Params = Request["params"]>(
  work: (request: Request<Params>) => Promise<object>,
  status = 200,
) {
  return trackedAsyncHandler<Params>(async (request, response) => {
    const answer = await work(request);
    response.status(status).json(answer);
  });
}
