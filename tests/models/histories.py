"""People do things at random, and what they believe is compared with what is there. Each kind of fault is told with the shortest way
there that was found. A model gives the deeds of a number, and lives them: it tells what it looked at, and what was wrong."""
import multiprocessing
import os
import pickle
import signal
import sys
import time
import traceback


def apart(function, *arguments):
    """What it answers in a process of its own, and how that ended: a crash or a hang ends nothing else."""
    reader, writer = os.pipe()
    child = os.fork()
    if not child:
        signal.alarm(60)
        try:
            with open(writer, "wb") as pipe:
                pickle.dump(function(*arguments), pipe)
            os._exit(0)
        except Exception:
            traceback.print_exc()
            os._exit(1)
    os.close(writer)
    with open(reader, "rb") as pipe:
        data = pipe.read()
    status = os.waitstatus_to_exitcode(os.waitpid(child, 0)[1])
    return (pickle.loads(data) if data and not status else None), status


def told(live, seed, deeds):
    answer, status = apart(live, seed, deeds)
    ended = f"the program ended with status {status}"
    return answer or ({ended}, {ended: [*map(str, deeds)]})


def shortest(live, what, seed, deeds):
    end = time.time() + 30
    for length in (8, 4, 2, 1, 1):
        for place in range(len(deeds) - length, -1, -length):
            fewer = deeds[:place] + deeds[place + length:]
            if time.time() < end and what in told(live, seed, fewer)[1]:
                deeds = fewer
    return told(live, seed, deeds)[1].get(what, ["not seen again"])


def tell(live, deeds_of):
    """Of the histories that the command line names: FIRST [COUNT]."""
    first, count = (int(word) for word in (sys.argv[3:] + ["1", "40"][len(sys.argv) - 3:]))
    with multiprocessing.Pool(int(os.environ.get("ROWFRAME_PROCESSES", 6))) as pool:
        answers = pool.starmap(told, [(live, seed, deeds_of(seed)) for seed in range(first, first + count)], 1)
        wrong = {what: first + n for n, (_, each) in reversed(list(enumerate(answers))) for what in each}
        ways = pool.starmap(shortest, [(live, what, seed, deeds_of(seed)) for what, seed in wrong.items()])
    for (what, seed), way in zip(wrong.items(), ways):
        print(f"{what}, in {sum(what in each for _, each in answers)} of {count} histories, as in {seed}:", *way, sep="\n   ")
    looked = set().union(*(each for each, _ in answers))
    print(f"{len(looked) - len(wrong)} of {len(looked)} beliefs hold")
    return bool(wrong)
